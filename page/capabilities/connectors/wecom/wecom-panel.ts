/*
 * Mounts a small panel that shows one WeCom connection and redraws whenever that connection
 * reports a change. It starts hidden and follows the host only while visible: setVisible switches
 * the section and the connection together. Each redraw chooses a status line, a detail and buttons
 * by the snapshot's state. The owner calls destroy at the end, after which the panel can't be
 * shown again.
 */
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import { wecomSnapshot } from "../../../../shared/wecom/connection.ts";
import { actionButton, noticeLine } from "../dialog-parts.ts";
import { t } from "./texts.ts";
import { createWecomConnection, type WecomApi, type WecomConnection } from "./wecom-connection.ts";
import { pendingButtons, wecomCodeText, wecomIdentity, wecomLabel } from "./wecom-dialog.ts";

const explainedCodes = [
  "WECOM_AUTH_FAILED",
  "WECOM_AUTH_EXPIRED",
  "WECOM_AUTH_CANCELLED",
  "WECOM_STATUS_UNAVAILABLE",
] as const;

/** The connection's state and the one or two actions that fit it, beside the WeCom skill. It asks no confirmation. */
export function mountWecomConnectionPanel(
  container: HTMLElement,
  api: WecomApi,
): { setVisible(visible: boolean): void; destroy(): void } {
  const section = Object.assign(document.createElement("section"), {
    className: "wecom-connection-panel",
    hidden: true,
  });
  container.append(section);
  const wecom = createWecomConnection(api, render);

  // The changes below are written straight to the connection, which doesn't report them, so
  // drawing can't trigger itself.
  function render(): void {
    // The panel has no notices: a failed action shows as a failed connection.
    if (wecom.notice) Object.assign(wecom, { notice: null, snapshot: wecomSnapshot("failed") });
    section.dataset.state = wecom.snapshot.state;
    // Until the host has answered, the snapshot is just the initial "disconnected", and drawing it
    // would offer to connect an account that may be connected already.
    draw(wecom.isKnown ? content(wecom) : nothing, section);
  }

  function setVisible(visible: boolean): void {
    // `visible` equal to `!hidden` means that nothing changes, so a repeated call doesn't
    // subscribe anew. A section without a parent has been destroyed.
    if (visible !== section.hidden || !section.parentNode) return;
    section.hidden = !visible;
    wecom.setActive(visible);
  }

  return {
    setVisible,
    destroy() {
      // Hiding must come before the removal: without a parent setVisible returns early, and the
      // subscription would live on.
      setVisible(false);
      section.remove();
    },
  };
}

function content(wecom: WecomConnection): TemplateResult {
  const { snapshot } = wecom;
  const block = (status: TemplateResult, detail: string, buttons: TemplateResult) =>
    html`${status}<small ?hidden=${!detail}>${detail}</small><div class="actions">${buttons}</div>`;
  const connectButton = (label: string, glyph: string) =>
    actionButton("connect-wecom", label, wecom.connect, { kind: "primary", glyph });
  switch (snapshot.state) {
    case "disconnected":
      return block(noticeLine(wecomLabel("disconnected")), t("panel.disclosure"), connectButton(t("connect"), "plug"));
    case "failed":
      return block(noticeLine(failureText(snapshot.errorCode), "alert"), "", connectButton(t("retry"), "refresh"));
    case "connected": {
      const look = { glyph: "plug-off", disabled: wecom.isDisconnecting };
      const button = actionButton("disconnect-wecom", t("panel.disconnect"), wecom.disconnect, look);
      return block(noticeLine(wecomLabel("connected"), "done"), wecomIdentity(snapshot), button);
    }
    default: {
      const status = snapshot.state === "waiting" ? t("panel.waiting") : wecomLabel("connecting");
      return block(noticeLine(status), "", pendingButtons(wecom, t("panel.openPage")));
    }
  }
}

function failureText(errorCode: string | null): string {
  // Searching the list, rather than testing the code, gives a value of the literal type that `t`
  // takes as a key. A null code finds nothing and ends at the panel's general text.
  const explained = explainedCodes.find((code) => code === errorCode);
  return explained
    ? `${t(explained)} ${t("diagnosticCode")} ${explained}`
    : (wecomCodeText(errorCode) ?? t("panel.failed"));
}
