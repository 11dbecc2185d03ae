/*
 * Wires Cloudflare publishing into the page. Requests to publish an artifact pass through a
 * preflight controller to the panel, while the first account to appear starts two checks on
 * earlier runs. One check raises a lasting toast for each unfinished run, the other loads the
 * panel when isUntold picks out one of the last runs. The two are independent: if one fails, that
 * is logged and the other goes on.
 */
import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import { createCloudflarePublishPreflightController } from "../../../capabilities/preflights/feature-preflights.ts";
import { showLastingToast, showToast } from "../../../controls/floating/toasts.ts";
import { joinConversation } from "../../../conversation/neighbours.ts";
import { defineTexts } from "../../../texts/texts.ts";
import type { PageServices } from "../../panel.ts";
import { isUntold } from "./untold-run.ts";

const t = defineTexts({
  installing: {
    "zh-CN": "首次使用：正在安装 wrangler，约需一分钟。",
    "en-US": "First use: installing wrangler takes about a minute.",
  },
  public: {
    "zh-CN": "《{name}》没有发布完，网页可能已经公开。",
    "en-US": "Publishing “{name}” broke off. The page may be public already.",
  },
  deploy: {
    "zh-CN": "上次退出时，《{name}》还没有发布完。没有内容被公开。",
    "en-US": "Corvanta ended before “{name}” was published. Nothing was made public.",
  },
  upload: {
    "zh-CN": "上次退出时，还没有向存储桶“{name}”上传完。",
    "en-US": "Corvanta ended during an upload to the bucket “{name}”.",
  },
  page: {
    "zh-CN": "上次退出时，网页 {name} 还没有生成完。项目的文件已恢复原样，请再试一次。",
    "en-US": "Corvanta ended while the page {name} was being built. The project's files are as before: try again.",
  },
  understood: { "zh-CN": "知道了", "en-US": "OK" },
  look: { "zh-CN": "查看", "en-US": "Look" },
  later: { "zh-CN": "稍后", "en-US": "Later" },
  failed: { "zh-CN": "无法打开发布工作台", "en-US": "Publishing could not be opened" },
});

export function startPublishing(page: PageServices): void {
  // The action given to the preflight controller. When open yields no panel, nothing is published
  // and the promise still resolves.
  const openCloudflareFromArtifact = async (source: CloudflarePublishSource | string) =>
    (await page.open("plugin-cloudflare-delivery"))?.publish(source);
  let requestPublish: ReturnType<typeof createCloudflarePublishPreflightController<CloudflarePublishSource | string>>;
  joinConversation({
    publishArtifact(source, from = "artifact.publish") {
      // Built at the first request and kept, so that later requests go through the same
      // controller.
      requestPublish ??= createCloudflarePublishPreflightController(page.preflights, openCloudflareFromArtifact);
      requestPublish(source, from).catch((error) => showToast(page.reportError(t("failed"), error), "danger"));
    },
  });
  let isTold = false;
  page.accountChanged.on((account) => {
    if (!account || isTold) return;
    // Set before the calls begin, so a further account change while they are pending doesn't
    // repeat the toasts. A change to no account leaves it false, and the checks wait for the next
    // account.
    isTold = true;
    tellUnfinished(page).catch((error) => console.warn("Unfinished runs can't be read.", error));
    followRunning(page).catch((error) => console.warn("The last runs can't be read.", error));
  });
  // A gate or the connectors' dialog can start the installation too.
  page.api.onCfRuntimeInstalling((isInstalling) => isInstalling && showToast(t("installing")));
}

/** Of a run that a reload has left to itself, the panel tells the end, also while it is closed. */
async function followRunning(page: PageServices): Promise<void> {
  const runs = Object.values(await page.api.cfLastRuns());
  // mount in panel.ts resumes runs by itself, without waiting for show, so the panel is loaded
  // here and not opened.
  if (runs.some(isUntold)) await page.load("plugin-cloudflare-delivery");
}

/** A page may be public without anybody knowing. The panel says what is there, and offers the way on. */
async function tellUnfinished(page: PageServices): Promise<void> {
  for (const { id, kind, name, address } of await page.api.cfListUnfinished()) {
    const look = { label: t("look"), run: () => page.open("plugin-cloudflare-delivery") };
    const later = { label: t("later"), run() {} };
    const understood = { label: t("understood"), run: () => page.api.cfForgetUnfinished(id) };
    // An address outranks the kind: a deploy with one reads as possibly public, a deploy without
    // one as not made public. Otherwise the kind itself is the text's key, so a new kind needs a
    // text above. A page build leaves nothing to look at, so its one button makes the host forget
    // the run. “Later” does nothing, so that run is not forgotten.
    showLastingToast(t(address ? "public" : kind, { name }), kind === "page" ? [understood] : [look, later]);
  }
}
