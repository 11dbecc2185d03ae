/*
 * Registers the media schemes with a fake that keeps each responder by its scheme, then asks for
 * addresses while one subject serves clips.
 */
import { expect, test } from "vitest";
import type { Schemes } from "../../../desktop/desktop-runtime.ts";
import type { Subject } from "../../subject.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { registerMediaSchemes } from "./media-schemes.ts";

// The second address only begins like the served one, and the slash at the end of the prefix tells
// them apart; the third has the right path under another scheme.
test.each([
  ["corvanta-media://clips/a.mp4", 206],
  ["corvanta-media://clips-of-another/a.mp4", 404],
  ["corvanta-data://clips/a.mp4", 404],
])("%s is answered with %i", async (address, status) => {
  const clips: Subject = {
    operations: {},
    serve: { "corvanta-media://clips/": () => new Response("", { status: 206 }) },
  };
  const host = createTestHost();
  Object.assign(host, { subjects: [...host.subjects, clips] });
  const schemes = new Map<string, Parameters<Schemes["register"]>[1]>();
  registerMediaSchemes({ register: (scheme, respond) => schemes.set(scheme, respond) }, () => host);
  expect(await schemes.get(address.split(":")[0]!)?.(new Request(address))).toMatchObject({ status });
});
