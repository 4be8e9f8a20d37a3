// A scanner for tests: a feeder with sheets, a glass, and moods.
#pragma once
#include <deque>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/netz/test_server.h"
#include "data/scan/escl.h"

namespace ostrel {

// Plays the device behind a real HTTP server. Tests fill `antworten` and set the states before a
// scan, then read `auftraege` and `abgebrochen` to see what the client did.
struct TestScanner {
  std::string faehigkeiten =
      "<?xml version=\"1.0\"?><scan:ScannerCapabilities xmlns:scan=\"a\" xmlns:pwg=\"b\">"
      "<pwg:Version>2.63</pwg:Version><pwg:MakeAndModel> Epson Büro </pwg:MakeAndModel>"
      "<scan:Platen><scan:PlatenInputCaps><scan:MaxWidth>2550</scan:MaxWidth><scan:MaxHeight>3508</scan:MaxHeight>"
      "<scan:ColorMode>RGB24</scan:ColorMode><scan:ColorMode>Grayscale8</scan:ColorMode>"
      "<scan:XResolution>600</scan:XResolution><scan:XResolution>300</scan:XResolution>"
      "<scan:XResolution>300</scan:XResolution></scan:PlatenInputCaps></scan:Platen>"
      "<scan:Adf><scan:AdfSimplexInputCaps><scan:MaxHeight>4200</scan:MaxHeight><scan:XResolution>300</"
      "scan:XResolution>"
      "</scan:AdfSimplexInputCaps><scan:AdfOptions><scan:AdfOption>Duplex</scan:AdfOption></scan:AdfOptions></scan:Adf>"
      "</scan:ScannerCapabilities>";
  std::string zustand = "ScannerAdfLoaded";
  std::string danach = "ScannerAdfEmpty";  // told once when a job has ended and no more answers wait
  std::deque<TestAntwort> antworten;  // to requests for the next page; then there is none
  // The answer to a new job; anything but 201 lets tests refuse it.
  int auftragsStatus = 201;
  std::vector<std::string> auftraege, abgebrochen;

  // The handler keeps `this`, so the object must stay where it was built.
  TestServer server{[this](const TestAnfrage& a) { return antworten_(a); }};
  NetzScanner scanner() const { return NetzScanner::ausAdresse(server.adresse("")); }
  void blatt(const Bytes& jpeg) { antworten.push_back({.koerper = std::string(jpeg.text())}); }

 private:
  TestAntwort antworten_(const TestAnfrage& a) {
    if (a.pfad == "/eSCL/ScannerCapabilities") return {.koerper = faehigkeiten, .kopf = {{"Content-Type", "text/xml"}}};
    // What is in `_einmal` is told first and is gone with that; afterwards `zustand` holds again.
    // So the feeder can run empty after one job and be loaded for the next.
    if (a.pfad == "/eSCL/ScannerStatus")
      return {.koerper = "<s:Status xmlns:s=\"a\"><s:AdfState>" +
                         std::exchange(_einmal, std::nullopt).value_or(zustand) + "</s:AdfState></s:Status>"};
    if (a.pfad == "/eSCL/ScanJobs" && a.verfahren == "POST") {
      // Noted before the status is looked at, so refused jobs count as well.
      auftraege.push_back(a.koerper);
      // Names another host than the one the server runs on. The client gets its pages only if it
      // keeps to the address it already knows.
      return {.status = auftragsStatus, .kopf = {{"Location", "http://drucker.example/eSCL/ScanJobs/7"}}};
    }
    // There is one job number for all jobs, so the count of entries tells how often a job was
    // cancelled.
    if (a.pfad == "/eSCL/ScanJobs/7" && a.verfahren == "DELETE") {
      abgebrochen.push_back(a.pfad);
      return {};
    }
    if (a.pfad != "/eSCL/ScanJobs/7/NextDocument") return {.status = 404};
    // An empty queue means no more sheets, and the next question for the state hears `danach`.
    if (antworten.empty()) {
      _einmal = danach;
      return {.status = 404};
    }
    // Copied before the queue lets go of it.
    const TestAntwort naechste = antworten.front();
    antworten.pop_front();
    return naechste;
  }
  std::optional<std::string> _einmal{};
};

}  // namespace ostrel
