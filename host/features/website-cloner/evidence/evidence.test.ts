/*
 * Checks the rules about evidence: which captures the quality gate accepts, which binary files can
 * be decoded, which tool calls concern the approved site, and how long previews stay on disk. The
 * first three are tables whose rows hold an input and the expected verdict, with null for no
 * failure in the first two. Their images come from png, which writes just the bytes that the
 * checks look at.
 */
import { existsSync } from "node:fs";
import { expect, test } from "vitest";
import { isInside } from "../../../core/path-identity.ts";
import { addTestSession, createTestHost } from "../../../test-host.fixture.ts";
import { galleryItemsOf } from "../../media/gateway/gallery-session.ts";
import type { WebsiteClonerViewportCapture } from "../capture/capture-records.ts";
import { projectFile } from "../generation/collect-files.ts";
import { sampleCapture } from "../sample-project.fixture.ts";
import { isWebsiteClonerEvidenceToolCallForApprovedTarget } from "./approved-target.ts";
import { decodeWebsiteClonerBinaryEvidence } from "./evidence-files.ts";
import { emitWebsiteClonerEvidenceGalleryResult } from "./gallery.ts";
import { validateWebsiteClonerEvidenceQuality } from "./quality-gate.ts";

/**
 * A PNG starts with an 8 byte signature and a 25 byte header chunk, which makes 33. Width and
 * height stand at bytes 16 and 20; the rest stays zero. With a length of 32 the signature is right
 * but the header is incomplete, which the gate must refuse.
 */
function png(width: number, length = 33): string {
  const bytes = Buffer.alloc(length);
  bytes.set([137, 80, 78, 71, 13, 10, 26, 10]);
  bytes.writeUInt32BE(width, 16);
  bytes.writeUInt32BE(1_000, 20);
  return bytes.toString("base64");
}

// Rows come in pairs around a limit: a width of 63 fails and the 64 of the default passes, and a
// chat widget may cover 29% but not 30%. "Sign in" alone condemns no page: it passes with a long
// text or with assets, and fails when the text is short and there are none.
test.for<[Partial<WebsiteClonerViewportCapture>, string | null]>([
  [{ finalUrl: "https://www.tea.example/zh-tw" }, null],
  [{ renderedText: `Sign in ${"tea ".repeat(400)}` }, null],
  [{ renderedText: "Sign in or book a seat. * required" }, null],
  [{ renderedText: "Sign in to go on", assets: [] }, "appears to be a challenge, login, or error page"],
  [{ finalUrl: "https://tea.example/en/" }, "finalUrl path/locale mismatch: expected /zh-tw, got /en/"],
  [{ finalUrl: "https://other.example/zh-tw" }, "finalUrl host mismatch: expected tea.example, got other.example"],
  [{ screenshotBase64: png(63) }, "desktop screenshot is too small (63x1000)"],
  [{ screenshotBase64: png(64, 32) }, "mobile screenshot is not a PNG"],
  [{ qualityFlags: ["screenshot-truncated"] }, "quality flags are blocking: screenshot-truncated"],
  [{ overlayDetections: ["chat widget covers 29% viewport"] }, null],
  [{ overlayDetections: ["chat widget covers 30% viewport"] }, "support overlay appears to dominate"],
  [{ sectionCandidates: [] }, "crops are missing; header/navigation evidence is missing; hero/first viewport"],
  [{ renderedDom: "<h1>Tea</h1>" }, null],
  [{ renderedDom: "<h1>Tea</h1>", assets: [] }, "core visual asset evidence"],
])("the quality gate judges case %#", ([change, failure]) => {
  // The row's change is spread last, so it can replace the valid picture. It applies to all
  // captures alike.
  const captures = sampleCapture.captures.map((capture) => ({ ...capture, screenshotBase64: png(64), ...change }));
  const verdict = validateWebsiteClonerEvidenceQuality("https://tea.example/zh-tw", [], { ...sampleCapture, captures });
  // A null stays null and demands that no fault is found, while a text needs to be just a part of
  // the message.
  expect(verdict).toEqual(failure && expect.stringContaining(failure));
});

// The first row shows that upper case in a file name is accepted. The last one is a single byte
// over the limit for assets.
test.for([
  ["docs/design-references/Desktop-Full.PNG", png(64), null],
  ["docs/design-references/sections/hero.png", "AAAA", "Screenshot evidence is not a PNG file: hero.png"],
  ["docs/design-references/sections/-hero.png", png(64), "Unsupported binary generated file"],
  ["src/logo.png", png(64), "Unsupported binary generated file"],
  ["public/images/logo.png", "", "local asset is empty"],
  ["public/images/large.png", png(64, 5 * 1024 * 1024 + 1), "local asset is too large"],
] as const)("decoding %s", ([path, content, failure]) => {
  const decode = () =>
    decodeWebsiteClonerBinaryEvidence({ ...projectFile("/site", path, content), encoding: "base64" });
  if (failure) expect(decode).toThrow(failure);
  else expect(decode()).toHaveLength(33);
});

// In the second row the part before the @ is a user name, so the host is other.example, although
// the approved name appears twice. The last row has the right address but is neither a fetch nor a
// search.
test.each([
  ["fetch_url", { url: "https://WWW.tea.example/about" }, true],
  ["fetch_url", { url: "https://tea.example@other.example/tea.example" }, false],
  ["search_web", { query: "site:Tea.Example prices" }, true],
  ["search_web", { query: "tea" }, false],
  ["read_file", { url: "https://tea.example" }, false],
])("%s with %o concerns the approved site: %s", (name, input, concerns) => {
  expect(isWebsiteClonerEvidenceToolCallForApprovedTarget({ id: "1", name, input }, "https://tea.example")).toBe(
    concerns,
  );
});

test("previews are kept with the application's data for as long as their thread", async () => {
  const host = createTestHost();
  const captures = sampleCapture.captures.map((capture) => ({ ...capture, screenshotBase64: png(64) }));
  // Adds a thread, shows it the gallery and returns the path of its first preview.
  const show = async (sessionId: string) => {
    addTestSession(host, sessionId);
    const task = { sessionId, turnMessageId: "turn", workspacePath: "" };
    await emitWebsiteClonerEvidenceGalleryResult(host, task, { ...sampleCapture, captures }, "https://tea.example");
    return galleryItemsOf(host.sessions.get(sessionId)!, "image")[0]!.path;
  };
  const [deleted, kept] = [await show("one"), await show("two")];
  // Both previews must exist before the deletion, or their absence later would prove nothing.
  expect([deleted, kept].map((path) => isInside(path, host.storageRoot) && existsSync(path))).toEqual([true, true]);
  host.deleteSession({ sessionId: "one" });
  // The files are checked after another gallery was shown, so the test doesn't demand that the
  // deletion itself removes them at once.
  await show("three");
  // The preview of the deleted thread is gone, and that of the thread still there remains.
  expect([deleted, kept].map(existsSync)).toEqual([false, true]);
});
