import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import { createCloudflarePublishPreflightController } from "../../../capabilities/preflights/feature-preflights.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import { joinConversation } from "../../../conversation/neighbours.ts";
import { defineTexts } from "../../../texts/texts.ts";
import type { PageServices } from "../../panel.ts";

const t = defineTexts({
  installing: {
    "zh-CN": "首次使用：正在安装 wrangler，约需一分钟。",
    "en-US": "First use: installing wrangler takes about a minute.",
  },
  failed: { "zh-CN": "无法打开发布工作台", "en-US": "Publishing could not be opened" },
});

export function startPublishing(page: PageServices): void {
  const openCloudflareFromArtifact = async (source: CloudflarePublishSource | string) =>
    (await page.open("plugin-cloudflare-delivery"))?.publish(source);
  let requestPublish: ReturnType<typeof createCloudflarePublishPreflightController<CloudflarePublishSource | string>>;
  joinConversation({
    publishArtifact(source, from = "artifact.publish") {
      requestPublish ??= createCloudflarePublishPreflightController(page.preflights, openCloudflareFromArtifact);
      requestPublish(source, from).catch((error) => showToast(page.reportError(t("failed"), error), "danger"));
    },
  });
  // A gate or the connectors' dialog can start the installation too.
  page.api.onCfRuntimeInstalling((isInstalling) => isInstalling && showToast(t("installing")));
}
