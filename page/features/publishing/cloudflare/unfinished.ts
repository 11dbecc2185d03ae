// The runs that broke off, most of them because the application was killed: what is there, and the way on.
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { TakeDownAnswer, UnfinishedRun } from "../../../../shared/publishing/runs.ts";
import { icon } from "../../../controls/icon.ts";
import { readUnfinished } from "./configuration.ts";
import { runDeployPages, setSource } from "./deploy-flow.ts";
import { externalLink } from "./parts.ts";
import { type TextKey, t } from "./texts.ts";
import { notice, type Workbench } from "./workbench.ts";

/**
 * Null means that there is nothing to tell. The `Record` type makes the compiler ask for an entry
 * when an answer is added.
 */
const obstacles: Readonly<Record<TakeDownAnswer, TextKey | null>> = {
  done: null,
  unauthorized: "authorizationLost",
  "other-account": "otherAccount",
  offline: "offline",
};

/**
 * The list is left out during a deploy, and also when it is empty. Rows are keyed by id, so a row
 * keeps its own elements when others disappear.
 */
export function unfinishedRuns(bench: Workbench): TemplateResult | typeof nothing {
  const { unfinished, isDeploying } = bench;
  return unfinished.length > 0 && !isDeploying
    ? html`<ul class="cloudflare-unfinished">${repeat(
        unfinished,
        ({ id }) => id,
        (run) => unfinishedRun(bench, run),
      )}</ul>`
    : nothing;
}

function unfinishedRun(bench: Workbench, { id, kind, name, source, address, count = 0 }: UnfinishedRun) {
  const { api } = bench.page;
  // The rows share one "settle" task, so working on one run disables the buttons of all of them.
  const isBusy = bench.busy.has("settle");
  const action = (label: TextKey, run: () => unknown, style = "") =>
    html`<button type="button" class="button small ${style}" ?disabled=${isBusy} @click=${run}>${t(label)}</button>`;
  // Does one piece of work on a run and then reads the list again, also when the work met an
  // obstacle. If the work throws, that reading is skipped and `bench.run` shows the failure. A
  // null result clears the notice at the "deploy" place.
  const settle = (work: () => Promise<TextKey | null>) =>
    bench.run("settle", "deploy", "takeDownFailed", async () => {
      const obstacle = await work();
      await readUnfinished(bench);
      return obstacle && notice(obstacle, "error");
    });

  // `source` is present here because the button is drawn only for a run that has one. It is set
  // before the deploy starts, and the id tells the deploy which unfinished run it takes up.
  function publishAgain(): void {
    setSource(bench, source!);
    bench.change({ tab: "html" });
    void runDeployPages(bench, id);
  }
  const takeDown = () =>
    settle(async () => {
      // An answer such as "offline" is no exception: it becomes a key here, and `settle` turns
      // that into an error notice.
      const answer = await api.cfTakeDown(id);
      return obstacles[answer];
    });
  const forget = () =>
    settle(async () => {
      await api.cfForgetUnfinished(id);
      return null;
    });
  // An address outweighs the kind: with one, the row says that the run is public and offers to
  // take it down. The last button forgets the run in either case and only its label differs.
  return html`<li>
    ${icon("alert-triangle")}
    <p>${t(address ? "unfinished.public" : kind === "upload" ? "unfinished.upload" : "unfinished.deploy", { name, count })} ${address ? externalLink(bench, address) : nothing}</p>
    ${source ? action("publishAgain", publishAgain, bench.isAuthorized ? "primary" : "") : nothing}
    ${address ? action("takeDown", takeDown) : nothing} ${action(address ? "keepOnline" : "understood", forget, "quiet")}
  </li>`;
}
