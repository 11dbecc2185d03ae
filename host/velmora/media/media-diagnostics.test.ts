/*
 * Checks how provider answers become failure categories and request records, and how both are read
 * back from untyped data. The table feeds mediaProviderFailure a body, a status and a provider id.
 * The other tests show which members survive parsing and which are dropped or replaced.
 */
import { expect, test } from "vitest";
import { mediaProviderFailure, parseMediaProviderFailure } from "./media-failure.ts";
import { imageProviderRequest, parseProviderRequests } from "./provider-diagnostics.ts";

// The columns are body, status, provider, expected category and expected code; no category means
// no failure. A top-level status hides a nested one, so "running" wins over the task's "failed". A
// code in its own member wins over one in the message, so "x" replaces 1027 and the refusal is no
// longer seen as content_policy. DataInspectionFailed counts as refused content only for its own
// provider, so here the 500 decides.
test.each<[unknown, number | undefined, string | undefined, string | undefined, string?]>([
  [{ base_resp: { status_code: 0 } }, 200, undefined, undefined],
  [{ status: "running", task: { status: "failed" } }, 200, undefined, undefined],
  [{ status: "FAILED" }, 200, undefined, "provider_rejected"],
  [{ base_resp: { status_code: 1026 } }, 200, "minimax-official", "content_policy", "1026"],
  [{ error: { message: "Refused (1027) " } }, 400, "minimax-official", "content_policy", "1027"],
  [{ error: { message: "Refused (1027)", code: "x" } }, 400, "minimax-official", "invalid_request", "x"],
  [{ error: { code: "OutputVideoSensitiveContent" } }, 500, undefined, "content_policy", "OutputVideoSensitiveContent"],
  [{ code: "DataInspectionFailed" }, 500, "qianfan", "unavailable", "DataInspectionFailed"],
  [{ code: "not an identifier" }, 408, undefined, "unavailable"],
  [undefined, 429, undefined, "rate_limit"],
  [undefined, undefined, undefined, "transport"],
  [undefined, 302, undefined, "provider_rejected"],
])("%j with status %s from %s is a failure of the category %s", (body, status, providerId, category, upstreamCode) => {
  const failure = mediaProviderFailure(body, status, providerId);
  expect([failure?.category, failure?.upstreamCode]).toEqual([category, upstreamCode]);
});

test("a stored failure is read by its category alone", () => {
  const settled = { creditSettlementStatus: "released" };
  // The stored `retryable` is ignored and derived from the category again, and the unknown member
  // `more` is dropped.
  expect(parseMediaProviderFailure({ category: "billing", retryable: true, ...settled, more: 1 })).toEqual({
    category: "billing",
    retryable: false,
    ...settled,
  });
  // Each plain object inherits a member of this name, so a careless lookup would take it for a
  // category.
  expect(parseMediaProviderFailure({ category: "constructor" })).toBeUndefined();
});

test("an answer is recorded with every id that support can trace it by", () => {
  const headers = new Headers({ "x-request-id": "a, b", "x-trace-id": "not an id" });
  expect(imageProviderRequest("own", { status: 200, headers }, '{"data":{"request_id":"c"}}')).toEqual({
    providerId: "own",
    model: "gpt-image-2",
    phase: "generate",
    requestId: "a",
    requestIds: [
      { id: "a", source: "header.x-request-id" },
      { id: "b", source: "header.x-request-id" },
      { id: "c", source: "body.data.request_id" },
    ],
    httpStatus: 200,
  });
  // An id with a space gives way to a fixed one, and a body that isn't JSON leaves the status to
  // decide the category.
  expect(imageProviderRequest("my own", { status: 429, headers: new Headers() }, "<html>")).toMatchObject({
    providerId: "configured-provider",
    requestId: null,
    failure: { category: "rate_limit" },
  });
});

test("received records keep what has a known form", () => {
  // Two figures break their limits: attempt may be 32 at most, and referenceBytes may hold eight
  // entries.
  const imageDiagnostics = { schemaVersion: 1, attempt: 33, outputHost: "a.example", referenceBytes: Array(9).fill(1) };
  const record = { providerId: "own", phase: "generate", httpStatus: 99.5, imageDiagnostics, prompt: "A cat" };
  const requestIds = [{ id: "a", source: "body.id" }, { id: "a", source: "cookie.id" }, null];
  // The record with the phase "download" and the null vanish. The "poll" record stays, but without
  // its image diagnostics.
  expect(
    parseProviderRequests([
      { ...record, requestIds },
      { ...record, phase: "poll" },
      { ...record, phase: "download" },
      null,
    ]),
  ).toEqual([
    {
      providerId: "own",
      phase: "generate",
      imageDiagnostics: { schemaVersion: 1, outputHost: "a.example" },
      requestId: null,
      requestIds: [{ id: "a", source: "body.id" }],
      httpStatus: null,
    },
    { providerId: "own", phase: "poll", requestId: null, requestIds: [], httpStatus: null },
  ]);
  expect(parseProviderRequests(Array(70).fill(record))).toHaveLength(64);
  // An object with numbered keys is not a list, so it yields no records.
  expect(parseProviderRequests({ 0: record })).toEqual([]);
});
