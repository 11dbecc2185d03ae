import { isRecord, isSafeInteger, isText } from "../../../../shared/rules.ts";
import { isWecomAuthorizationUrl } from "../../../../shared/wecom/authorization-url.ts";
import { CAPABILITY_REQUIRED } from "../../../../shared/wecom/user-messages.ts";
import { type Json, membersOf, parseJson } from "../json.ts";
import type { WecomCommandResult } from "./runner.ts";

const NOT_LOGGED_IN = 893201;
const MISSING_CAPABILITY = /当前机器人未被授权「[^「」\r\n]{1,80}」能力|能力授权/;

export class WecomCommandFailure extends Error {
  override readonly name = "WecomCommandFailure";
  readonly code: string;
  readonly remoteCode: number | undefined;
  readonly authorizationUrl: string | undefined;

  constructor(code: string, remoteCode?: number, helpMessage = "") {
    super(code);
    this.code = code;
    this.remoteCode = remoteCode;
    this.authorizationUrl = helpMessage.match(/https:\/\/[\w#%&*+./:;=?@~-]+/g)?.find(isWecomAuthorizationUrl);
  }
}

/** Returns null for a command that succeeded. */
export function decodeWecomCommandFailure({ exitCode, stdout, stderr }: WecomCommandResult) {
  const streams = exitCode === 0 ? [stdout] : [stdout, stderr];
  const envelope = streams.map(parseJson).find(isRecord) ?? {};
  const { errcode, help_message: help } = envelope;
  if (exitCode !== 0 && !("errcode" in envelope) && envelope.code === NOT_LOGGED_IN) {
    return new WecomCommandFailure("WECOM_AUTH_REQUIRED", NOT_LOGGED_IN);
  }
  if (isSafeInteger(errcode) && errcode !== 0) return serviceFailure(errcode, isText(help) ? help : "");
  const nested = readNestedFailure(envelope);
  const hasFailed = nested !== undefined || hasExplicitFailure(envelope) || exitCode !== 0;
  return hasFailed ? new WecomCommandFailure("WECOM_REMOTE_REJECTED", nested) : null;
}

function serviceFailure(errcode: number, help: string): WecomCommandFailure {
  if (errcode === 850005) return new WecomCommandFailure("WECOM_RATE_LIMITED", errcode);
  if (errcode === 853004) return new WecomCommandFailure("WECOM_AUTH_EXPIRED", errcode);
  return errcode === 850003 || (errcode === 851008 && MISSING_CAPABILITY.test(help))
    ? new WecomCommandFailure(CAPABILITY_REQUIRED, errcode, help)
    : new WecomCommandFailure("WECOM_REMOTE_REJECTED", errcode);
}

function readNestedFailure({ data, error }: Json): number | undefined {
  const inData = membersOf(data).errcode;
  if (isSafeInteger(inData) && inData !== 0) return inData;
  // An error object is a failure even with the code 0.
  const inError = membersOf(error).errcode ?? membersOf(error).code;
  return isSafeInteger(inError) ? inError : undefined;
}

const hasExplicitFailure = (envelope: Json) => reportsFailure(envelope) || reportsFailure(membersOf(envelope.data));

export const reportsFailure = (record: Json): boolean =>
  record.ok === false ||
  record.success === false ||
  Boolean(record.error) ||
  ("errcode" in record && record.errcode !== 0);
