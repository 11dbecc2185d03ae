import { AgendaDomainError } from "../../../../shared/agenda/errors.ts";
import { AGENDA_TIMEZONE, isAgendaTimestamp } from "../../../../shared/agenda/item.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import { isoInZone, wallTimeToInstant } from "../../../../shared/zoned-time.ts";
import { membersOf } from "../items/contracts.ts";
import { providerSchemaInvalid } from "../refusals.ts";

interface WecomBinding {
  connected: boolean;
  fingerprint: string;
  errorCode?: string | null;
}

/** What the agenda needs of the WeCom connector. The fingerprint of the binding serves as the account's id. */
export interface WecomAgendaPorts {
  connection: {
    /** Asks the client, which may take its time. */
    status(): Promise<WecomBinding>;
    /** What the client last said, at once. */
    lastStatus(): Promise<WecomBinding & { accountLabel?: string | undefined }>;
  };
  connector: {
    execute(call: {
      operation: string;
      parameters: Record<string, unknown>;
    }): Promise<{ outcome: string; operation: string; data?: unknown; errorCode?: string | null }>;
    bindingFingerprint(): string | null | Promise<string | null>;
  };
}

/** One read of a WeCom source. */
export interface WecomRead {
  connector: WecomAgendaPorts["connector"];
  accountId: string;
  fetchedAt: string;
}

/** WeCom's own code travels as the message key, where the page looks for it. */
export function wecomError(wecomCode: string): AgendaDomainError {
  const failure = (code: AgendaDomainError["envelope"]["code"]) =>
    new AgendaDomainError(code, wecomCode, code === "AGENDA_SOURCE_OFFLINE", "wecom-agenda");
  if (/AUTH|NOT_CONNECTED|DISCONNECTED|BINDING/.test(wecomCode)) return failure("AGENDA_SOURCE_DISCONNECTED");
  if (/RESPONSE|SCHEMA/.test(wecomCode)) return failure("AGENDA_PROVIDER_SCHEMA_INVALID");
  return failure("AGENDA_SOURCE_OFFLINE");
}

export async function askWecom(
  { connector }: WecomRead,
  operation: string,
  parameters: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const reply = await connector.execute({ operation, parameters });
  if (reply.outcome !== "succeeded" || reply.operation !== operation)
    throw wecomError(reply.errorCode || "WECOM_RESPONSE_INVALID");
  return membersOf(reply.data);
}

export function expectOfWecom(holds: unknown, what: string): asserts holds {
  if (!holds) throw providerSchemaInvalid(`wecom-agenda-${what}`);
}

export function requireText(value: unknown, what: string): string {
  expectOfWecom(isNonBlank(value), what);
  return value;
}

/** WeCom writes times as "YYYY-MM-DD HH:MM:SS", as a clock in the zone shows them. */
export function fromNativeTime(text: string, zone = AGENDA_TIMEZONE): string {
  const wallTime = `${text.replace(" ", "T")}Z`;
  expectOfWecom(/^\S{10} \S{8}$/.test(text) && isAgendaTimestamp(wallTime), "native-time");
  const instant = wallTimeToInstant(Date.parse(wallTime), zone);
  expectOfWecom(instant !== null, "native-time");
  return isoInZone(instant, zone);
}
