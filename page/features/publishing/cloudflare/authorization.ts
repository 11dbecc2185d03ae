/*
 * Draws the authorization strip and the guided steps of the Cloudflare workbench, and runs the
 * strip's two actions. Each action says that it is waiting, hands the configuration it receives to
 * takeConfig and then reads bench.isAuthorized to choose the closing notice, so that order
 * matters. The templates keep no state of their own: what they show follows from the bench at each
 * render.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { statusBadge } from "../../../controls/content/badges.ts";
import { progressLine } from "../../../controls/content/progress.ts";
import { icon } from "../../../controls/icon.ts";
import { showGuide, takeConfig } from "./configuration.ts";
import { button, formatTime, noticeLine } from "./parts.ts";
import { t } from "./texts.ts";
import { notice, type Workbench } from "./workbench.ts";

const tones = { authorized: "success", unauthorized: "warning", unknown: "neutral" } as const;

export function authorizationStrip(bench: Workbench): TemplateResult {
  const { config, busy, isAuthorized, page } = bench;
  // Until a configuration has been read the status is "unknown", which gives the neutral badge and
  // its own hint.
  const status = config?.authStatus ?? "unknown";
  const time = isAuthorized && formatTime(config?.lastCheckedAt);
  // An authorized account with a label and a time gives "label · last checked"; without a time,
  // the status hint takes the second place. When unauthorized, the first entry is dropped by the
  // filter and the hint stands alone.
  const hint = [isAuthorized && config?.accountLabel, time ? t("lastChecked", { time }) : t(`hint.${status}`)];
  return html`<section class="cloudflare-authorization">
    <span id="cloudflare-auth-status" data-state=${status}>${statusBadge(t(`badge.${status}`), tones[status])}</span>
    <div>
      <p id="cloudflare-auth-hint">${hint.filter(Boolean).join(" · ")}</p>
      ${bench.isInstalling ? progressLine({ text: t("installing") }) : noticeLine("auth-feedback", bench.notices.authorization)}
    </div>
    ${busy.has("authorize") ? button({ id: "cancel", label: "cancel", run: () => page.api.cfConnectorCancel() }) : nothing}
    ${button({ id: "check-status", label: "check", busy: busy.has("check"), run: () => runCheckStatus(bench) })}
    ${button({
      id: "authorize",
      label: isAuthorized ? "reauthorize" : "authorize",
      isPrimary: !isAuthorized,
      busy: busy.has("authorize"),
      run: () => runAuthorize(bench),
    })}
  </section>`;
}

function runAuthorize(bench: Workbench): Promise<void> {
  const { api } = bench.page;
  return bench.run("authorize", "authorization", "authorizeFailed", async () => {
    bench.say("authorization", notice("awaitingBrowser"));
    takeConfig(bench, await api.cfAuthorize());
    if (bench.isAuthorized) return notice("authorized", "info");
    // The connector is asked for its state only if there is one. Its phase "select-account" means
    // that the user still has to choose an account; any other phase is told as not confirmed. Both
    // are returned as notices, not thrown.
    const needsChoice = bench.hasConnector && (await api.cfConnectorGetState()).phase === "select-account";
    return notice(needsChoice ? "chooseAccount" : "notConfirmed", "error");
  });
}

function runCheckStatus(bench: Workbench): Promise<void> {
  return bench.run("check", "authorization", "checkFailed", async () => {
    bench.say("authorization", notice("checking"));
    takeConfig(bench, await bench.page.api.cfCheckStatus());
    return bench.isAuthorized ? notice("checked", "info") : notice("noAuthorization", "error");
  });
}

export function guidedSteps(bench: Workbench): TemplateResult {
  const { isAuthorized, source, isDeploying } = bench;
  if (!bench.showsGuide) {
    return html`<button type="button" id="cloudflare-show-onboarding" class="button quiet small" @click=${() => showGuide(bench)}>
      ${t("showGuide")}
    </button>`;
  }
  // Authorized without a source gives done, done, active, pending. Not yet authorized but with a
  // source gives active, pending, done, pending. The last step is never "done": it is active
  // during a deploy and pending otherwise.
  const steps = [
    ["authorize", isAuthorized ? "done" : "active"],
    ["check", isAuthorized ? "done" : "pending"],
    ["source", source ? "done" : isAuthorized ? "active" : "pending"],
    ["task", isDeploying ? "active" : "pending"],
  ] as const;
  // Passing `nothing` removes aria-current altogether from steps that aren't active. A finished
  // step shows a check mark in place of its number, which counts from 1.
  return html`<ol class="cloudflare-guide" aria-label=${t("guide")}>
    ${steps.map(
      ([step, state], at) =>
        html`<li id="cloudflare-onboarding-${step}" data-state=${state} aria-current=${state === "active" ? "step" : nothing}>
          <span>${state === "done" ? icon("check") : at + 1}</span><b>${t(`guide.${step}`)}</b><small>${t(`guide.${step}.line`)}</small>
        </li>`,
    )}
  </ol>`;
}
