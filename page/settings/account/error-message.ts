import { currentLanguage } from "../../texts/texts.ts";
import { readAccountIpcError } from "../login/account/account-errors.ts";
import { LOGIN_ERROR_MESSAGES, t as loginText } from "../login/texts.ts";
import { t } from "./texts.ts";

/** A failure's own words are never shown, since they can hold the key. */
export function accountSettingsErrorMessage(error: unknown): string {
  const known = readAccountIpcError(error);
  if (!known) return t("failed");
  const message = LOGIN_ERROR_MESSAGES[known.code][currentLanguage()];
  return known.supportId ? `${message} ${loginText("login.requestNumber")}${known.supportId}` : message;
}
