/*
 * Turns a command's exit code and output into a typed failure, or null for success. It takes the
 * first stream that holds a JSON object and looks in turn for a nonzero top-level `errcode`, a
 * code in the client's range and any other sign of failure. The order matters, because the first
 * two can establish that nothing was changed, while the last leaves it open.
 */
import { isNonBlank, isRecord, isSafeInteger, isText } from "../../../../shared/rules.ts";
import { isWecomAuthorizationUrl } from "../../../../shared/wecom/authorization-url.ts";
import { CAPABILITY_REQUIRED } from "../../../../shared/wecom/user-messages.ts";
import { type Json, membersOf, parseJson } from "../json.ts";
import type { WecomCommandResult } from "./runner.ts";

const NOT_LOGGED_IN = 893201;
const MISSING_CAPABILITY = /当前机器人未被授权「[^「」\r\n]{1,80}」能力|能力授权/;

/** What stops the client before it sends anything. All its other failures may have come after the service's work. */
const refusedByClient: Record<number, string> = {
  893001: "WECOM_INVALID_INPUT",
  893003: "WECOM_FILE_NOT_AUTHORIZED",
  [NOT_LOGGED_IN]: "WECOM_AUTH_REQUIRED",
  893202: "WECOM_AUTH_FAILED",
  893203: "WECOM_AUTH_REQUIRED",
};

const refusedByService: Record<number, string> = {
  850003: CAPABILITY_REQUIRED,
  850005: "WECOM_RATE_LIMITED",
  851003: "WECOM_COMPANY_UNSUPPORTED",
  853004: "WECOM_AUTH_EXPIRED",
  853006: "WECOM_COMPANY_UNSUPPORTED",
};

interface Particulars {
  remoteCode?: number | undefined;
  /** True only if the service or the client said that it refused the command. */
  changedNothing?: boolean;
  help?: unknown;
}

export class WecomCommandFailure extends Error {
  override readonly name = "WecomCommandFailure";
  readonly code: string;
  readonly remoteCode: number | undefined;
  /**
   * False means that it is unknown, not that something was changed.
   */
  readonly changedNothing: boolean;
  readonly authorizationUrl: string | undefined;

  constructor(code: string, { remoteCode, changedNothing = false, help }: Particulars = {}) {
    super(code);
    this.code = code;
    this.remoteCode = remoteCode;
    this.changedNothing = changedNothing;
    if (code === CAPABILITY_REQUIRED) this.authorizationUrl = linkIn(help);
  }
}

/**
 * A space or a Chinese character ends a link, so text may follow it directly. The first link that
 * passes the check wins, not simply the first one.
 */
const linkIn = (help: unknown) =>
  isText(help) ? help.match(/https:\/\/[\w#%&*+./:;=?@~-]+/g)?.find(isWecomAuthorizationUrl) : undefined;

/** Returns null for a command that succeeded. */
export function decodeWecomCommandFailure({ exitCode, stdout, stderr }: WecomCommandResult) {
  // After exit code 0, stderr is ignored, so JSON printed there can't turn a success into a
  // failure.
  const streams = exitCode === 0 ? [stdout] : [stdout, stderr];
  const envelope = streams.map(parseJson).find(isRecord);
  if (!envelope) {
    if (exitCode === 0) return null;
    // The client explains its commands instead of running one that it doesn't know.
    return exitCode === 2 && isNonBlank(stdout)
      ? new WecomCommandFailure("WECOM_SCHEMA_CHANGED", { changedNothing: true })
      : new WecomCommandFailure("WECOM_REMOTE_REJECTED");
  }
  const { errcode, help_message: help } = envelope;
  // Counts as the service's refusal whatever the exit code is.
  if (isSafeInteger(errcode) && errcode !== 0) {
    return new WecomCommandFailure(serviceCode(errcode, help), { remoteCode: errcode, changedNothing: true, help });
  }
  const nested = readNestedFailure(envelope);
  // The login code may also stand at the top level, as in `{ code: 893201 }`, but counts there
  // only with a nonzero exit code.
  const clientCode = exitCode !== 0 && envelope.code === NOT_LOGGED_IN ? NOT_LOGGED_IN : nested;
  if (clientCode !== undefined && clientCode >= 893_000 && clientCode <= 893_999) {
    // 893001 has an entry, so it gives `WECOM_INVALID_INPUT` with nothing changed. 893101 has
    // none, so it gives `WECOM_COMMAND_FAILED` and leaves open whether something was written.
    const code = refusedByClient[clientCode];
    return new WecomCommandFailure(code ?? "WECOM_COMMAND_FAILED", {
      remoteCode: clientCode,
      changedNothing: code !== undefined,
    });
  }
  // Compares with undefined because a nested code of 0 is a failure too: `{ error: { code: 0 } }`
  // ends here even after exit code 0.
  const hasFailed = nested !== undefined || hasExplicitFailure(envelope) || exitCode !== 0;
  return hasFailed ? new WecomCommandFailure("WECOM_REMOTE_REJECTED", { remoteCode: nested }) : null;
}

function serviceCode(errcode: number, help: unknown): string {
  // The message may also tell another reason.
  const lacksCapability =
    errcode === 851008 && (!isNonBlank(help) || MISSING_CAPABILITY.test(help) || linkIn(help) !== undefined);
  // 851008 has no entry in the table, so with a help text that gives another reason it becomes a
  // plain rejection.
  return lacksCapability ? CAPABILITY_REQUIRED : (refusedByService[errcode] ?? "WECOM_REMOTE_REJECTED");
}

function readNestedFailure({ data, error }: Json): number | undefined {
  const inData = membersOf(data).errcode;
  // A zero in `data` means success there, so the search goes on to `error`.
  if (isSafeInteger(inData) && inData !== 0) return inData;
  // An error object is a failure even with the code 0.
  const inError = membersOf(error).errcode ?? membersOf(error).code;
  return isSafeInteger(inError) ? inError : undefined;
}

/**
 * The service's answer may be wrapped, so `{ data: { ok: false } }` fails although the envelope
 * itself reports nothing.
 */
const hasExplicitFailure = (envelope: Json) => reportsFailure(envelope) || reportsFailure(membersOf(envelope.data));

/**
 * An absent `errcode` is fine, but a present one must be the number 0: the text "0" or null counts
 * as a failure.
 */
export const reportsFailure = (record: Json): boolean =>
  record.ok === false ||
  record.success === false ||
  Boolean(record.error) ||
  ("errcode" in record && record.errcode !== 0);
