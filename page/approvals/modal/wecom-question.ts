// A WeCom authorization: first a question in the modal, then the controls that wait for it in the conversation.
import { html, nothing, render, type TemplateResult } from "lit-html";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isWecomAuthorizationUrl } from "../../../shared/wecom/authorization-url.ts";
import { editIdIn } from "../../controls/kept-edits.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";
import { askQuestion, questionOption } from "./question.ts";

const t = defineTexts({
  askToVerify: {
    "zh-CN": "操作已完成，继续核验需要企业微信权限。是否前往授权？",
    "en-US": "The operation is complete. Authorize WeCom to continue verification?",
  },
  askAgain: {
    "zh-CN": "企业微信登录或授权已失效。是否前往重新授权并继续任务？",
    "en-US": "Your WeCom login or authorization has expired. Reauthorize to continue?",
  },
  ask: {
    "zh-CN": "当前操作所需的企业微信权限尚未开通。是否前往授权？",
    "en-US": "This operation needs additional WeCom permissions. Authorize to continue?",
  },
  guidanceOption: { "zh-CN": "查看授权指引", "en-US": "View authorization guidance" },
  authorizeOption: { "zh-CN": "去授权", "en-US": "Authorize" },
  obtaining: { "zh-CN": "正在获取授权入口…", "en-US": "Obtaining the authorization page…" },
  cancel: { "zh-CN": "取消任务", "en-US": "Cancel task" },
  placeholder: { "zh-CN": "或输入其他处理方式…", "en-US": "Or enter another instruction…" },

  guidanceLink: { "zh-CN": "查看企业微信授权指引", "en-US": "View WeCom authorization guidance" },
  verifyLink: { "zh-CN": "授权并继续核验 ↗", "en-US": "Authorize to continue verification ↗" },
  authorizeLink: { "zh-CN": "前往企业微信授权 ↗", "en-US": "Authorize in WeCom ↗" },
  notOpened: { "zh-CN": "未能打开授权页面，请重试。", "en-US": "Could not open the authorization page. Retry." },

  detecting: {
    "zh-CN": "正在检测授权，生效后将自动继续任务…",
    "en-US": "Checking authorization. The task will resume automatically…",
  },
  noLink: {
    "zh-CN": "正在获取授权入口，系统会继续自动检测。",
    "en-US": "Obtaining the authorization page. Automatic checks will continue.",
  },
  verifiesLater: {
    "zh-CN": "操作已完成，授权生效后将自动继续核验。",
    "en-US": "The operation is complete. Verification resumes automatically after authorization.",
  },
  resumesLater: {
    "zh-CN": "打开上方页面完成授权。系统会自动检测，生效后继续当前任务。",
    "en-US": "Complete authorization on the page above. This task resumes automatically when it takes effect.",
  },
  waiting: { "zh-CN": "正在等待授权…", "en-US": "Waiting for authorization…" },
});

/**
 * Both the question and the controls take these actions, each with fields of its own added.
 */
export interface WecomAuthorizationActions {
  /** Resolves to false when the page could not be opened. */
  openExternal(url: string): Promise<boolean>;
  cancel(): void;
}

/**
 * Gives an address only for an approval of this kind whose link passes the shared check. The
 * question and the controls both get their link here and read null as "still being obtained", so
 * an address that fails the check is not offered for opening.
 */
function authorizationUrlOf({ kind, wecomAuthorization }: ApprovalRequest): string | null {
  const url = wecomAuthorization?.authorizationUrl;
  return kind === "wecom_authorization" && isWecomAuthorizationUrl(url) ? url : null;
}

/** The host falls back on a help page when it gets no link of the authorization itself. */
const isGuidance = (url: string): boolean => new URL(url).pathname.startsWith("/help2/");

/**
 * Draws the anchor with its own line for a failure. The click handler finds that line as the
 * anchor's next sibling, so the two elements must stay next to each other.
 */
function link(url: string, look: string, label: unknown, { openExternal }: WecomAuthorizationActions): TemplateResult {
  async function open(event: MouseEvent): Promise<void> {
    // Keeps the browser from following the link itself, so that a click opens the page only
    // through openExternal.
    event.preventDefault();
    event.stopPropagation();
    // Taken before the await, since the event's currentTarget is null once its dispatch is over.
    const status = (event.currentTarget as Element).nextElementSibling!;
    status.textContent = "";
    // A rejection counts like false, so both show the same line. The line was emptied above, so a
    // retry doesn't keep the old failure on show while it runs.
    if (!(await openExternal(url).catch(() => false))) status.textContent = t("notOpened");
  }
  return html`<a class=${look} href=${url} target="_blank" rel="noopener noreferrer" @click=${open}>${label}</a>
    <span class="question-status" aria-live="polite"></span>`;
}

export function appendWecomAuthorizationQuestion(
  container: HTMLElement,
  approval: ApprovalRequest,
  actions: WecomAuthorizationActions & { respond(text: string): Promise<boolean> },
): void {
  // Without authorization details the flags are undefined and the plain wording is used. If
  // several are set, verificationOnly wins over the two that ask for a renewed login.
  const { verificationOnly, reauthorize, connectionRequired } = approval.wecomAuthorization ?? {};
  const url = authorizationUrlOf(approval);
  const linkOption = (address: string) =>
    html`<span aria-hidden="true">1</span>
      <span>${t(isGuidance(address) ? "guidanceOption" : "authorizeOption")}</span><span aria-hidden="true">↗</span>`;
  // The key holds the link and the language, so a renewed link or a switch of language starts the
  // question afresh, while the same key leaves it untouched. The identity holds neither, so a
  // half-typed reply survives both.
  askQuestion(container, {
    key: JSON.stringify([approval.id, url, currentLanguage()]),
    identity: editIdIn(approval.sessionId, approval.id),
    text: t(verificationOnly ? "askToVerify" : reauthorize || connectionRequired ? "askAgain" : "ask"),
    // Ignores the submit function it is offered: opening the link and cancelling don't put the
    // question into its submitting state, which only a typed reply does. Cancel keeps the number 2
    // even while no link is there to be number 1.
    options: () => [
      url
        ? link(url, "list-row question-option", linkOption(url), actions)
        : html`<p role="status">${t("obtaining")}</p>`,
      questionOption(2, t("cancel"), actions.cancel),
    ],
    placeholder: t("placeholder"),
    respond: actions.respond,
  });
}

/**
 * Adds a new block on every call and doesn't look for an earlier one, so a caller that draws again
 * has to clear the container first.
 */
export function appendWecomAuthorizationControls(
  container: HTMLElement,
  approval: ApprovalRequest,
  actions: WecomAuthorizationActions & { detecting?: boolean; message?: string },
): void {
  const { detecting, message } = actions;
  const url = authorizationUrlOf(approval);
  const verifies = approval.wecomAuthorization?.verificationOnly;
  // A guidance page is labelled as such even when only verification is left, because the user
  // can't authorize there directly.
  const linkLabel = url && t(isGuidance(url) ? "guidanceLink" : verifies ? "verifyLink" : "authorizeLink");
  // Shown only when nothing is being detected and the caller gave no message; an empty message
  // counts as none.
  const outlook = t(url ? (verifies ? "verifiesLater" : "resumesLater") : "noLink");
  // Keeps the click from handlers further up in the conversation.
  const cancel = (event: MouseEvent) => {
    event.stopPropagation();
    actions.cancel();
  };
  // The template gets an element of its own, so lit-html manages just this block and not the rest
  // of the container.
  const controls = document.createElement("div");
  controls.className = "wecom-authorization-controls";
  // While detecting, the link gives way to a disabled waiting button, but the task can still be
  // cancelled.
  render(
    html`${url && !detecting ? html`<div>${link(url, "button primary", linkLabel, actions)}</div>` : nothing}
      <p role="status">${detecting ? t("detecting") : message || outlook}</p>
      <div>
        ${detecting ? html`<button type="button" class="button" aria-busy="true" disabled>${t("waiting")}</button>` : nothing}
        <button type="button" class="button" @click=${cancel}>${t("cancel")}</button>
      </div>`,
    controls,
  );
  container.append(controls);
}
