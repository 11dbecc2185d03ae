/*
 * Draws the tab for the Workers AI credentials and model, together with the state of the
 * connection. The token form stands open, or folded away when there is a connector. What is typed
 * waits in the bench until the test button saves it, has the host run a test and reads the
 * configuration back. The status line is worded from that configuration, unless a notice at the
 * "workers" place covers it.
 */
import { html, type TemplateResult } from "lit-html";
import settings from "../../../../resources/gateway.json" with { type: "json" };
import { type CloudflareConfig, DEFAULT_EMBEDDING_MODEL } from "../../../../shared/publishing/cloudflare.ts";
import { selectControl } from "../../../controls/choice.ts";
import { icon } from "../../../controls/icon.ts";
import { fieldValue, readConfig, saveFields } from "./configuration.ts";
import { button, disclosure, externalLink, formatTime, heading, noticeLine, textField } from "./parts.ts";
import { t } from "./texts.ts";
import { notice, type Workbench } from "./workbench.ts";

const OTHER_MODEL = "@cf/qwen/qwen3-embedding-0.6b";

export function workersTab(bench: Workbench): TemplateResult {
  const { config, hasConnector } = bench;
  const steps = html`<ol>${(["tokenStep1", "tokenStep2", "tokenStep3"] as const).map((step) => html`<li>${t(step)}</li>`)}</ol>`;
  return html`<section class="cloudflare-stack">
      ${heading("tab.workers", hasConnector ? "workers.line" : "workers.tokenLine")}
      ${hasConnector ? disclosure(t("manual"), tokenForm(bench)) : tokenForm(bench)}
    </section>
    <section class="cloudflare-stack">
      ${heading("connectionCheck", "connectionCheck.line")}
      <div class="cloudflare-card">${icon("microphone")}<b>${t("transcription")}</b><small>${t("transcription.line")}</small></div>
      ${noticeLine("workers-status", bench.notices.workers ?? { text: () => workersStatus(config), tone: "muted" })}
      <div class="cloudflare-row">
        ${externalLink(bench, settings.workersAiPage, t("openWorkersAi"))}
        ${externalLink(bench, settings.cloudflare.workersAiDocumentation, t("documentation"))}
      </div>
      ${disclosure(t("tokenSteps"), steps)}
    </section>`;
}

function tokenForm(bench: Workbench): TemplateResult {
  return html`${textField(bench, "accountId", { id: "workers-account-id", label: "Account ID", placeholder: "accountId.placeholder" })}
    ${textField(bench, "token", {
      id: "workers-token",
      label: "Workers AI API Token",
      placeholder: bench.config?.workersAiCredentialConfigured ? "token.kept" : "token.placeholder",
      hint: "token.line",
    })}
    <label class="field">
      <span class="label">${t("model")}</span>
      ${selectControl({
        id: "cloudflare-workers-model",
        label: t("model"),
        value: fieldValue(bench, "model"),
        options: [
          { value: DEFAULT_EMBEDDING_MODEL, label: t("recommended", { model: DEFAULT_EMBEDDING_MODEL }) },
          { value: OTHER_MODEL, label: OTHER_MODEL },
        ],
        choose: (model) => bench.change({ typed: { ...bench.typed, model } }),
      })}
    </label>
    ${button({ id: "workers-test", label: "test", busy: bench.busy.has("test"), run: () => runTestWorkersAi(bench) })}`;
}

/**
 * A configuration that hasn't arrived yet is read as an empty one and so ends as "untested".
 */
function workersStatus(config: CloudflareConfig | null): string {
  const { workersAiOAuthStatus, workersAiVectorDimension: dimension, workersAiLastTestAt: time } = config ?? {};
  // An available OAuth sign-in outweighs earlier test results, which are then not shown.
  if (workersAiOAuthStatus === "available") return t("oauthReady");
  // Missing values stay falsy and are filtered out, so a dimension without a time gives one part
  // and no separator. A time that `formatTime` turns into nothing is shown as it came.
  const parts = [
    dimension && t("testedDimension", { dimension }),
    time && t("testedAt", { time: formatTime(time) || time }),
  ];
  return parts.filter(Boolean).join(" · ") || t("untested");
}

/**
 * While a test runs, `bench.run` ignores further calls, so a second click starts nothing.
 */
function runTestWorkersAi(bench: Workbench): Promise<void> {
  return bench.run("test", "workers", "testFailed", async () => {
    // Replaces the result of an earlier test while this one runs; the final notice later takes the
    // same place.
    bench.say("workers", notice("testing"));
    // The test call takes no arguments, so what the user has typed must be saved before it. If
    // saving throws, no test is made.
    await saveFields(bench);
    const { ok, message, model } = await bench.page.api.cfTestWorkersAi();
    // Read before the outcome is judged, so that the bench also has the current configuration
    // after a failed test.
    await readConfig(bench);
    // Null removes a "ready" message that an earlier test left in the footer.
    bench.say("footer", ok ? notice("workersReady", "info", { model }) : null);
    // Thrown so that `bench.run` words it like any other failure, with the "testFailed" prefix
    // before the message.
    if (!ok) throw new Error(message);
    return notice("testPassed", "info", { message, model });
  });
}
