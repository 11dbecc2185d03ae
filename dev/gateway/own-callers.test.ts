import { get, request } from "node:http";
import { expect, onTestFinished, test } from "vitest";
import { createTestFolder } from "../../host/test-folder.fixture.ts";
import { startLoopbackServer } from "../practice/loopback-server.ts";
import { json } from "./answer.ts";
import { connectModelServer } from "./model-server.ts";
import { privateKeyOf } from "./own-callers.ts";
import { practiceKey, startStandInGateway } from "./stand-in-gateway.ts";

const chat = "/v1/chat/completions";

// The first row is the valid call. Each other row changes one thing about it, a header or the
// path, so a count of 0 is due to that change.
test.each<[string, number, string, Record<string, string>]>([
  ["the application", 1, chat, {}],
  ["the published key", 0, chat, { authorization: `Bearer ${practiceKey}` }],
  ["a web page", 0, chat, { origin: "https://example.org" }],
  ["a sandboxed page", 0, chat, { origin: "null" }],
  ["a page whose name leads to loopback", 0, chat, { host: "example.org" }],
  ["a route that is no model call", 0, "/v1/fine_tuning/jobs", {}],
  ["a route below a model call", 0, `${chat}/stored`, {}],
])("%s makes %d calls to the user's model server", async (_, calls, path, headers) => {
  const server = await startStandInGateway({ key: "own-key" });
  onTestFinished(() => server.close());
  const key = privateKeyOf(createTestFolder());
  const modelServer = connectModelServer(server.origin, "own-key");
  // Without this, the first model call would fetch the list itself: one request for the models and
  // one empty call for each of three protocols, all within the counted span.
  await modelServer.listModels();
  const gateway = await startStandInGateway({ key, modelServer });
  onTestFinished(() => gateway.close());
  const before = server.asked.length;

  // The row's headers come last, so they replace the valid key or add to it.
  const sent = { authorization: `Bearer ${key}`, "content-type": "application/json", ...headers };
  // A refusal resolves this as well as an answer does. The body has to be drained with resume, or
  // "end" would never come.
  await new Promise((answered, failed) => {
    request(gateway.origin + path, { method: "POST", headers: sent }, (answer) => answer.resume().on("end", answered))
      .on("error", failed)
      .end(JSON.stringify({ model: "corvanta-practice", messages: [{ role: "user", content: "Hi" }] }));
  });
  expect(server.asked.length - before).toBe(calls);
});

test("a data folder keeps its key, and no other has it", () => {
  const folder = createTestFolder();
  // The first call writes the key file and the second reads it back, so equality shows that the
  // key was stored.
  expect(privateKeyOf(folder)).toBe(privateKeyOf(folder));
  expect(privateKeyOf(folder)).not.toBe(privateKeyOf(createTestFolder()));
});

// The window's origin passes over https without a port, while the same host name over http on port
// 8080 is refused.
test.each<[string, number, Record<string, string>]>([
  ["the host", 200, {}],
  ["a page of its own", 200, { origin: "own" }],
  ["the application's window", 200, { origin: "https://corvanta-app.corvanta.localhost" }],
  ["a web page", 403, { origin: "https://example.org" }],
  ["a page of another local server", 403, { origin: "http://corvanta-app.corvanta.localhost:8080" }],
  ["a sandboxed page", 403, { origin: "null" }],
  ["a page whose name leads to loopback", 403, { host: "example.org" }],
])("a practice service answers %s with %d", async (_, status, headers) => {
  const service = await startLoopbackServer(() => json({}));
  onTestFinished(service.close);
  // The port is known once the service runs, so "own" in the table is swapped for the real origin
  // here.
  const sent = headers.origin === "own" ? { origin: service.origin } : headers;
  const answered = Promise.withResolvers<number | undefined>();
  get(service.origin, { headers: sent }, (answer) => answered.resolve(answer.resume().statusCode));
  expect(await answered.promise).toBe(status);
  // A refused request must not be recorded either, so the status alone isn't enough.
  expect(service.asked).toHaveLength(status === 200 ? 1 : 0);
});
