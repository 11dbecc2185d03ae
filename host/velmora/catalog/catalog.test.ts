/*
 * Pins down how a gateway answer becomes a catalogue and how models are then chosen and called.
 * Most cases are pure calls on small hand-made rows; the last one runs the real fetcher against a
 * local gateway. The tables hold the edge cases of the patterns and fallbacks, so a changed rule
 * shows up as one named row.
 */
import { expect, test } from "vitest";
import { startStandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import { useGatewayOrigin } from "../../../shared/account/sites.ts";
import { createVelmoraModelFetcher } from "./fetch-models.ts";
import { resolveReasoningPolicy, resolveVelmoraModelRequestProtocol, selectDefaultModel } from "./model-policy.ts";
import { displayNameForModel, familyForModel, modalityForModel, normalizeVelmoraCatalog } from "./normalize-catalog.ts";

/**
 * A row that counts as a text model unless its id or `more` says otherwise; `more` comes last and
 * can override the endpoints.
 */
const text = (id: string, more: object = {}) => ({ id, supported_endpoint_types: ["openai"], ...more });
const catalog = (...data: object[]) => normalizeVelmoraCatalog({ success: true, data }, "2026-01-01T00:00:00.000Z");

test("entries stand by family, featured first, newest next, whatever the order of the answer", () => {
  // Numbers in ids compare as numbers, so 10 stands before 9, while the featured model leads its
  // family although 6.1 is lower than both.
  const rows = ["other-1", "gpt-9-mini", "gpt-10-mini", "claude-opus-4", "gpt-6.1-sol"].map((id) => text(id));
  const first = catalog(...rows);
  expect(first.entries.map(({ id }) => id)).toEqual([
    "gpt-6.1-sol",
    "gpt-10-mini",
    "gpt-9-mini",
    "claude-opus-4",
    "other-1",
  ]);
  expect(catalog(...rows.toReversed()).revision).toBe(first.revision);
  // `with` copies the rows and changes one context window, which is enough for another revision.
  expect(catalog(...rows.with(0, text("other-1", { context_window: 9 }))).revision).not.toBe(first.revision);
});

// " GPT-5 " and "gpt-5" become one id, and the first row's owner stays. "constructor" is a name
// that plain objects inherit, so it shows that the featured lookup finds only real entries.
test("ids are compared in lower case, but a supported media model keeps its own", () => {
  const { entries } = catalog(
    text(" GPT-5 ", { owned_by: " A " }),
    text("gpt-5", { owned_by: "b" }),
    text("MiniMax-H3"),
    text("constructor"),
  );
  expect(entries).toMatchObject([
    { id: "gpt-5", owner: "A", composerEligible: true },
    { id: "MiniMax-H3", modality: "video", composerEligible: false },
    { id: "constructor", featuredRank: null },
  ]);
});

// In the third case the envelope is fine, but a blank id and a bare number both yield no entry, so
// the list ends up empty.
test.each([
  [{ success: false, data: [] }, "Velmora model catalog response is invalid."],
  [{ success: true, data: {} }, "Velmora model catalog response is invalid."],
  [{ success: true, data: [{ id: " " }, 7] }, "Velmora model catalog is empty."],
])("%j is no catalogue", (raw, message) => {
  expect(() => normalizeVelmoraCatalog(raw, "")).toThrow(message);
});

// "paint_image3" matches because the underscore is read as a hyphen and a digit may follow
// "image"; in "imagery-chat" a letter follows, so the endpoints decide. "clip-1" shows that video
// wins over text.
test.each([
  ["gpt-image-2", ["openai"], "image"],
  ["paint_image3", ["openai"], "image"],
  ["nanobanana-pro", [], "image"],
  ["imagery-chat", ["openai"], "text"],
  ["clip-1", ["openai", "video"], "video"],
  ["embed-1", ["embeddings"], "unknown"],
])("%s served on %j is %s", (id, endpoints, modality) => {
  expect(modalityForModel(id, endpoints)).toBe(modality);
});

// A family prefix with a hyphen beats the owner. "gpt5" has no hyphen and needs the owner OpenAI,
// which alone is not enough for "o9".
test.each([
  ["claude-opus-4", "Google", "claude"],
  ["flash", "Google DeepMind", "gemini"],
  ["gpt5", "OpenAI", "gpt"],
  ["o9", "openai", "other"],
])("%s of %s belongs to %s", (id, owner, family) => {
  expect(familyForModel(id, owner)).toBe(family);
});

test.each([
  ["gpt-6.1-sol", "GPT-6.1 Sol"],
  ["claude-opus-4", "Claude Opus 4"],
  ["gpt", "Gpt"],
])("%s reads %s", (id, name) => {
  expect(displayNameForModel(id)).toBe(name);
});

// Endpoint names are trimmed and lowered first, so " chat " counts as an OpenAI endpoint and wins
// over Anthropic. The last model has a fixed protocol.
test.each([
  ["x", ["anthropic"], "anthropic"],
  ["x", ["Anthropic", " chat "], "openai"],
  ["x", [], "openai"],
  ["GPT-6.1-Sol", ["anthropic"], "openai"],
])("%s served on %j is called over %s", (id, endpoints, protocol) => {
  expect(resolveVelmoraModelRequestProtocol(id, endpoints)).toBe(protocol);
});

// An unknown or missing effort becomes "medium" only where the model can't go without one; a model
// without a rule drops even "high".
test.each([
  ["gpt-6.1-sol", "high", "high"],
  ["gpt-6.1-sol", "extreme", "medium"],
  ["gpt-6.1-sol", null, "medium"],
  ["gemini-3.7-flash", null, null],
  ["claude-sonnet-4-5", "high", null],
])("%s asked for effort %s runs with %s", (id, requested, effort) => {
  expect(resolveReasoningPolicy(id, requested)).toEqual({ effectiveEffort: effort, requestField: effort });
});

test("the preferred default has to be usable in the composer", () => {
  const preferred = { id: "gpt-6.1-sol", supported_endpoint_types: ["embeddings"] };
  expect(selectDefaultModel(catalog(text("gpt-6.1-sol"), text("gpt-7")))).toEqual({
    modelId: "gpt-6.1-sol",
    reasoningEffort: "medium",
  });
  expect(selectDefaultModel(catalog(preferred, text("mistral")))).toEqual({
    modelId: "mistral",
    reasoningEffort: null,
  });
  expect(() => selectDefaultModel(catalog(preferred))).toThrow("Velmora model catalog contains no Composer model.");
});

test("a model list that can't be had says why", async () => {
  const gateway = await startStandInGateway();
  useGatewayOrigin(gateway.origin);
  const fetchModels = createVelmoraModelFetcher({ timeoutMs: 3_000 });
  await expect(fetchModels("sk-another-key")).rejects.toMatchObject({ code: "invalid_api_key", httpStatus: 401 });
  // The pause outlasts the 3 second limit, so the failure comes after a good status and counts as
  // an invalid catalogue, not as a network failure.
  gateway.scriptAnswers("/v1/models", { status: 200, body: ["{", "}"], pauseMs: 60_000 });
  await expect(fetchModels("sk-another-key")).rejects.toMatchObject({ code: "catalog_invalid" });
  // The origin still points at the closed gateway, so the next request finds nobody listening.
  await gateway.close();
  await expect(fetchModels("sk-another-key")).rejects.toMatchObject({ code: "network_unavailable" });
});
