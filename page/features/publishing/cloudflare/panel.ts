/*
 * Builds the publishing panel around one Workbench, whose render callback draws the whole panel
 * from the bench's state into the root. Earlier runs are picked up at mount, before anything is
 * shown, whereas show reads the configuration, the source and the unfinished runs anew. publish
 * decides whether a request concerns the deploy already being followed or brings a new source.
 */
import { html, render } from "lit-html";
import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import { icon } from "../../../controls/icon.ts";
import { panelHead } from "../../../controls/panels/panel-head.ts";
import { tabList, tabView } from "../../../controls/panels/tabs.ts";
import type { Panel } from "../../panel.ts";
import { authorizationStrip, guidedSteps } from "./authorization.ts";
import { bucketTab } from "./bucket-tab.ts";
import { readConfig, readUnfinished, runSaveConfig } from "./configuration.ts";
import { readSource, setSource } from "./deploy-flow.ts";
import { pagesTab } from "./pages-tab.ts";
import { button, noticeLine } from "./parts.ts";
import { resumeRuns } from "./resume-runs.ts";
import { t } from "./texts.ts";
import { unfinishedRuns } from "./unfinished.ts";
import { notice, type Services, Workbench } from "./workbench.ts";
import { workersTab } from "./workers-tab.ts";
import "./panel.css";

export interface CloudflarePanel extends Panel {
  /** Makes it the source. A path means that one page alone. */
  publish(source: CloudflarePublishSource | string): void;
}

export function mount(root: HTMLElement, page: Services): CloudflarePanel {
  // The callback refers to bench itself, so it can run only after the constructor has returned.
  const bench = new Workbench(page, () => render(panel(bench), root));
  page.api.onCfRuntimeInstalling((isInstalling) => bench.change({ isInstalling }));
  // Kept on the bench so that other steps can wait for it. Because of the catch it settles even
  // when the last runs can't be read.
  bench.resumed = resumeRuns(bench).catch((error) => console.warn("The last runs can't be read.", error));
  return {
    render: bench.render,
    show() {
      bench.notices.workers = null;
      bench.change({ isShown: true, tab: "html" });
      // None of the reads is awaited: the panel appears at once with what the bench holds, and the
      // answers follow in any order.
      void readConfig(bench);
      void readSource(bench);
      readUnfinished(bench).catch((error) => console.warn("Unfinished runs can't be read.", error));
    },
    hide() {
      // Runs go on while the panel is hidden. The flag keeps a lost authorization from opening the
      // gate then.
      bench.isShown = false;
    },
    publish(source) {
      bench.tab = "html";
      // The page may have changed since a run that has ended.
      const isResumed =
        bench.isDeploying && bench.resumedSource === (typeof source === "string" ? source : source.sourcePath);
      // Cleared after the comparison, so the match counts once: a second request for the same path
      // goes to setSource even during the deploy.
      bench.resumedSource = null;
      if (isResumed) bench.render();
      else setSource(bench, source);
    },
  };
}

function panel(bench: Workbench) {
  // The strip of tabs and the three views share this object, so they agree on which tab is chosen.
  const tabs = {
    name: "cloudflare",
    label: t("title"),
    value: bench.tab,
    options: (["html", "cdn", "workers"] as const).map((value) => ({ value, label: t(`tab.${value}`) })),
    choose: (tab: Workbench["tab"]) => bench.change({ tab }),
  };
  // All three tabs are built at each render, whichever is chosen. The footer falls back to the
  // “keptLocally” text while it has no notice of its own.
  return html`${panelHead({
    title: t("title"),
    subtitle: t("subtitle"),
    icon: "cloud-upload",
    helpPage: "publishing",
    tools: html`<button type="button" id="cloudflare-panel-close" class="button quiet small" @click=${() => bench.page.back()}>
      ${icon("arrow-left")} ${t("back")}
    </button>`,
    close: bench.page.close,
  })}
    <div class="panel-body cloudflare-body">
      ${authorizationStrip(bench)} ${guidedSteps(bench)} ${unfinishedRuns(bench)} ${tabList(tabs)} ${tabView(tabs, "html", pagesTab(bench))}
      ${tabView(tabs, "cdn", bucketTab(bench))} ${tabView(tabs, "workers", workersTab(bench))}
    </div>
    <footer class="cloudflare-footer">
      ${noticeLine("footer-status", bench.notices.footer ?? notice("keptLocally"))}
      ${button({ id: "save-config", label: "save", busy: bench.busy.has("save"), run: () => runSaveConfig(bench) })}
    </footer>`;
}
