import { globSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { inspect } from "node:util";
import { expect, onTestFinished, test, vi } from "vitest";
import { practiceKey } from "../../../dev/gateway/stand-in-gateway.ts";
import { startStandInSite } from "../../../dev/media-site/stand-in-site.ts";
import { asStandIns } from "../../../dev/practice/loopback-server.fixture.ts";
import { gatewayBilling } from "../../../shared/account/media-billing.ts";
import { imageContext } from "../../../shared/media/revision/contexts.fixture.ts";
import { fullPromptRequest } from "../../../shared/media/revision/request.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { startMediaHost } from "./gateway/media-host.fixture.ts";

test("neither the key nor the media site's session reaches a file, the console or the page", async () => {
  // No replacement is given, so the console still prints while the spies record.
  const printed = (["log", "warn", "error"] as const).map((level) => vi.spyOn(console, level));
  onTestFinished(() => void vi.restoreAllMocks());
  const site = await startStandInSite(createTestFolder());
  const { host, folder } = await startMediaHost({ host: { standIns: asStandIns(site) } });
  const sync = host.vidoraAccountSync;
  const context = imageContext({ settings: { aspectRatio: "1:1", model: "gpt-image-2-c", ...gatewayBilling } });
  const { sessionId } = context;

  const answers = [
    await host.persistPromptCorvantaMediaDraft({ context, referenceFiles: [] }),
    await host.proposePersistedPromptCorvantaRevision(fullPromptRequest(context, "warmer")),
    await host.rememberPromptCorvantaDirection({
      ...{ intent: "remember_this_direction", confirmed: true, direction: "adjust_color" },
      ...{ sessionId, mediaType: "image", taskId: "cat", jobId: null },
    }),
    await sync.getMediaCatalog(),
    await sync.getVidoraSharedMediaHistory(),
    await sync.setVidoraAccountFavorites({ slugs: ["cat"], expectedRevision: 0 }),
  ];
  expect(answers).toMatchObject([{ ok: true }, {}, { pendingApproval: {} }, {}, { ok: true }, { ok: true }]);
  await host.saved();

  // Taken from the site's latest request, so the search is for the values that were really sent.
  const { cookie, "x-vidora-csrf": csrfToken } = site.asked.at(-1)!.headers;
  // A file can vanish between the listing and the check; `throwIfNoEntry: false` then drops it
  // instead of throwing.
  const files = globSync("state/**/*", { cwd: folder })
    .map((name) => join(folder, name))
    .filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile() && !path.endsWith(".tmp"))
    .map((path) => readFileSync(path, "utf8"));
  const calls = printed.map(({ mock }) => inspect(mock.calls, { depth: null }));
  const everything = [JSON.stringify(answers), ...files, ...calls].join("\n");
  // Without this the search below would also pass if no state had been written.
  expect(files.join()).toContain(context.prompt);
  const secrets = [practiceKey, String(cookie).split("=")[1]!, String(csrfToken)];
  expect(secrets.filter((secret) => everything.includes(secret))).toEqual([]);
});
