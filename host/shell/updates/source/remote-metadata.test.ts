/*
 * Runs `fetchFeed` against real HTTP servers on loopback, to check which redirects it follows and
 * that it refuses a feed beyond the size limit.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { fetchFeed } from "./remote-metadata.ts";

/** A text is a feed, a list names the address to redirect to. */
async function serve(answers: Record<string, string | [location: string]>): Promise<string> {
  const server = createServer(({ url }, response) => {
    const answer = answers[url!]!;
    if (typeof answer === "string") response.end(answer);
    else response.writeHead(302, { location: answer[0] }).end();
  });
  // Port 0 makes the system pick a free port, so servers can run side by side. The port is known
  // only once the server listens.
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close().closeAllConnections());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test("a feed may move within its server, but not to an unprotected one, nor in circles", async () => {
  const other = await serve({ "/": "version: 6.6.6" });
  // `other` differs from this server in its port alone, which is enough to make it a different
  // origin.
  const origin = await serve({ "/": "version: 2.0.0", "/moved": ["/"], "/away": [other], "/circle": ["/circle"] });
  expect(await fetchFeed(`${origin}/moved`)).toEqual({ version: "2.0.0" });
  await expect(fetchFeed(`${origin}/away`)).rejects.toThrow("without HTTPS");
  await expect(fetchFeed(`${origin}/circle`)).rejects.toThrow("too often");
});

test("an oversized feed is not parsed", async () => {
  // The text has a little over 200,000 bytes, the limit is 128 * 1024 = 131,072.
  await expect(fetchFeed(await serve({ "/": `notes: ${"x".repeat(200_000)}` }))).rejects.toThrow("too large");
});
