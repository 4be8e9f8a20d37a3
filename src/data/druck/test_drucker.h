// A printer for tests: answers as one on the network does, and keeps what it was given.
#pragma once
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "data/druck/ipp_nachricht.h"
#include "data/druck/netzdrucker.h"
#include "data/netz/test_server.h"

namespace ostrel {

// Tests set the fields, let a client talk to `drucker()`, and then look at `auftraege` and
// `letzteAnfrage`.
struct TestDrucker {
  struct Auftrag {
    std::map<std::string, std::vector<IppWert>> attribute;
    std::string dokument;
    // A missing attribute gives "", but one that holds no text throws.
    std::string text(const std::string& name) const {
      const auto it = attribute.find(name);
      return it == attribute.end() ? "" : std::get<std::string>(it->second.at(0));
    }
  };

  std::vector<std::string> formate{"application/octet-stream", "Application/PDF", "image/jpeg"};
  int status = 0;                  // what it answers to jobs
  // Used up one for each job; once empty, `status` counts again.
  std::deque<int> ersteAntworten;  // before that
  std::vector<Auftrag> auftraege;
  std::string letzteAnfrage;

  // Stands last, so that it is destroyed before the fields its handler uses. The handler holds
  // `this`, so the object must stay where it is.
  TestServer server{[this](const TestAnfrage& a) { return antworten(a); }};
  NetzDrucker drucker() const { return NetzDrucker::ausAdresse("127.0.0.1:" + std::to_string(server.port)); }

 private:
  TestAntwort antworten(const TestAnfrage& a) {
    if (a.pfad != "/ipp/print" || a.kopf.at("content-type") != "application/ipp") return {.status = 404};
    letzteAnfrage = a.koerper;
    std::vector<IppAttribut> eigene{{"attributes-charset", IPP_TAG_CHARSET, {"utf-8"}}};
    int ergebnis = 0;
    // An IPP message begins with two bytes of version and two of operation; this is the low one.
    if (a.koerper[3] == IPP_OP_PRINT_JOB) {
      ergebnis = status;
      if (!ersteAntworten.empty()) {
        ergebnis = ersteAntworten.front();
        ersteAntworten.pop_front();
      }
      // Leaves before the job is kept, so `auftraege` holds accepted jobs alone.
      if (ergebnis > 0xFF) return {.koerper = ippAnfrage(1, ipp_op_t(ergebnis), eigene)};
      // The message ends where its attributes do; the document follows.
      const size_t ende =
          a.koerper.find("\x03%PDF") == std::string::npos ? a.koerper.find("\x03\xFF\xD8") : a.koerper.find("\x03%PDF");
      // `ende` is the tag that closes the attributes, and the document starts one byte later. With
      // no match `ende + 1` wraps to 0 and the whole message is kept.
      auftraege.push_back({ippAntwortLesen(a.koerper).attribute, a.koerper.substr(ende + 1)});
    } else {
      // Untidy on purpose: the client should make one line of it, "Büro drucker".
      eigene.push_back({"printer-info", IPP_TAG_TEXT, {" Büro\ndrucker "}});
      eigene.push_back({"printer-make-and-model", IPP_TAG_TEXT, {"Test 3000"}});
      eigene.push_back({"document-format-supported", IPP_TAG_MIMETYPE, {formate.begin(), formate.end()}});
      eigene.push_back({"color-supported", IPP_TAG_BOOLEAN, {true}});
    }
    // Requests and answers share one layout, with the status where a request has its operation.
    return {.koerper = ippAnfrage(1, ipp_op_t(ergebnis), eigene), .kopf = {{"Content-Type", "application/ipp"}}};
  }
};

}  // namespace ostrel
