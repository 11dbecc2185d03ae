// Measures one read of WeCom, with its check of the login, against the least that it could cost: one run of the client.
import { execFileSync } from "node:child_process";
import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createDesktopWecomWorkspaceConnector } from "../../host/features/wecom/connector/create-connector.ts";
import { packPracticeWecom } from "../wecom/practice-client.ts";
import { milliseconds, watchEventLoop } from "./measure.ts";

export async function benchWecom(): Promise<string[]> {
  const root = realpathSync(mkdtempSync(join(tmpdir(), "corvanta-bench-")));
  try {
    const artifact = await packPracticeWecom(root);
    // Everything the connector stores lies under the temporary root and goes with it at the end.
    // Opening the authorization address does nothing, so the practice login has to complete
    // without a browser.
    const connector = createDesktopWecomWorkspaceConnector({
      pluginRoot: join(root, "plugin"),
      runtimeRoot: join(root, "runtime"),
      vaultDir: join(root, "vault"),
      artifact: async () => artifact,
      openAuthorizationUrl: async () => {},
    });
    // Logging in comes first and untimed; the read that follows is then measured with its check of
    // the login alone.
    await connector.connection.connect();
    const read = await watchEventLoop(() => connector.execute({ operation: "todo.list", parameters: {} }));
    // This replaces the whole environment of the client, so it inherits nothing from this process,
    // not even a search path. The client is therefore started by its full path.
    const env = { WECOM_CLI_CONFIG_DIR: root };
    const floor = await watchEventLoop(async () => execFileSync(join(root, "wecom-cli"), ["auth", "show"], { env }));
    return [
      `listing the to-dos: ${milliseconds(read.took)}, longest stall ${milliseconds(read.stall)}`,
      `one run of the practice client: ${milliseconds(floor.took)}`,
    ];
  } finally {
    rmSync(root, { recursive: true, force: true, maxRetries: 5 });
  }
}
