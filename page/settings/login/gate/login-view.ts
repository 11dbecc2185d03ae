/*
 * Turns the status and error of a connection into what the login gate shows. buildVelmoraLoginView
 * is the entry: it picks title, label and message, asking isKeyOver which sentence fits a refused
 * key. Nothing is stored here, but the result also depends on the language and on whether the
 * gateway has an origin.
 */
import type { AccountConnectionError } from "../../../../shared/account/account-errors.ts";
import type { AccountStatus } from "../../../../shared/account/account-records.ts";
import { velmoraSite } from "../../../../shared/account/sites.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { LOGIN_ERROR_MESSAGES, t } from "../texts.ts";

/** The status of a connection as the page sees it: while a login runs, the host has nothing to tell yet. */
export type ConnectionStatus = AccountStatus | "validating";

/**
 * Everything the gate needs to know of the connection. submitDisabled speaks for the status alone;
 * the gate also disables the button while the field is blank.
 */
export interface VelmoraLoginView {
  visible: boolean;
  submitDisabled: boolean;
  title: string;
  buttonLabel: string;
  message: string | null;
  messageTone: "error" | "neutral";
}

/**
 * Cached data is enough to work with. An undefined status, when there is no account yet, gives
 * false.
 */
export function accountConnectionAllowsWorkbench(status: ConnectionStatus | undefined): boolean {
  return status === "connected" || status === "offline_cached";
}

export function buildVelmoraLoginView(
  status: ConnectionStatus,
  error: AccountConnectionError | null,
): VelmoraLoginView {
  // The workspace error is asked first because it shows the gate even for "connected". Without an
  // error the message is null and the tone neutral; the title asks for a reconnection only if
  // there is an origin to connect to.
  return {
    visible: error?.code === "workspace_setup_required" || !accountConnectionAllowsWorkbench(status),
    submitDisabled: status === "validating" || status === "secure_storage_unavailable",
    title: t(status === "reauth_required" && velmoraSite().origin ? "login.reconnect" : "login.welcome"),
    buttonLabel: t(status === "validating" ? "login.connecting" : "login.continue"),
    message: error && errorMessage(error, isKeyOver(status, error)),
    messageTone: error ? "error" : "neutral",
  };
}

/** The key was good when it was saved, so the user has mistyped nothing. */
export const isKeyOver = (status: ConnectionStatus, error: AccountConnectionError | null): boolean =>
  status === "reauth_required" && error?.code === "invalid_api_key";

/**
 * The host's own message isn't used, only its code. With supportId "r-7" the sentence is followed
 * by a space, the label and r-7.
 */
function errorMessage({ code, supportId }: AccountConnectionError, isOver: boolean): string {
  const sentence = isOver ? t("login.keyOver") : LOGIN_ERROR_MESSAGES[code][currentLanguage()];
  return supportId ? `${sentence} ${t("login.requestNumber")}${supportId}` : sentence;
}
