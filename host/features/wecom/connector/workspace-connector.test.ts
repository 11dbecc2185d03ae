/*
 * Checks the sweep that the connector runs before its first call: entries older than a reference's
 * lifetime go, recent ones stay. It lays out both kinds under a temporary state folder, makes one
 * read through a stub connection and compares the files that are left.
 */
import { existsSync, mkdirSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import type { WecomConnectionService } from "../connection/connection-service.ts";
import { createWecomWorkspaceConnector } from "./workspace-connector.ts";

test("the first call removes what no longer counts, and nothing else", async () => {
  const stateRoot = createTestFolder();
  const [old, recent] = ["old", "recent"].map((age) =>
    [`references/${age}.json`, `artifacts/login/${age}/report.pdf`, `staging/login/${age}/draft.md`].map((name) =>
      join(stateRoot, name),
    ),
  );
  for (const path of [...old!, ...recent!]) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, "[]");
  }
  const twoDaysAgo = Date.now() / 1000 - 2 * 24 * 60 * 60;
  // The sweep goes by the age of the reference file itself, but of the folder around an artifact
  // or draft. The times are set after writing, which would renew them, and utimesSync counts in
  // seconds.
  for (const path of [old![0]!, ...old!.slice(1).map(dirname)]) utimesSync(path, twoDaysAgo, twoDaysAgo);

  const runner = { run: async () => ({ exitCode: 0, stdout: "{}", stderr: "" }) };
  const connection = { verifiedAccess: async () => ({ fingerprint: "login", runner }) };
  const connector = createWecomWorkspaceConnector({
    stateRoot,
    vaultDir: join(stateRoot, "vault"),
    connection: connection as unknown as WecomConnectionService,
  });
  expect(await connector.execute({ operation: "todo.list", parameters: {} })).toMatchObject({ outcome: "succeeded" });
  expect([old, recent].map((paths) => paths!.filter(existsSync))).toEqual([[], recent]);
});
