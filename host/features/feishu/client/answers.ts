// What the client has to print for each command. Members that no caller reads are dropped.
import { z } from "zod";
import { nonEmptyText } from "../../../../shared/schemas.ts";
import { endsAfterStart, eventTimes } from "./time-info.ts";

/** `identity` is what works now; `verified` is about that one alone, and absent when it is "none". */
export const authStatus = z.object({
  identity: z.enum(["user", "bot", "none"]),
  verified: z.boolean().optional(),
  identities: z.object({
    user: z.object({
      status: z.unknown().optional(),
      openId: z.string().nullish(),
      userName: z.unknown().optional(),
      scope: z.unknown().optional(),
      grantedAt: z.unknown().optional(),
      refreshExpiresAt: z.unknown().optional(),
    }),
  }),
});

export const loginStarted = z.object({
  verification_url: nonEmptyText,
  device_code: nonEmptyText,
  expires_in: z.number().positive(),
});

export const loginCompleted = z.object({
  event: z.literal("authorization_complete"),
  user_open_id: nonEmptyText,
  granted: z.array(z.unknown()),
});

/** An answer that says `ok: false` is no success, whatever its exit code. */
const envelope = <Data extends z.ZodType>(data: Data) => z.object({ ok: z.literal(true).optional(), data });

const ofAnotherCommand = z.never().optional();
const items = z.array(z.unknown());

export const calendarList = envelope(
  z.object({
    calendar_list: z.array(z.unknown()).optional(),
    has_more: z.boolean().optional(),
    page_token: z.string().optional(),
    sync_token: z.string().optional(),
    items: ofAnotherCommand,
    event: ofAnotherCommand,
    task: ofAnotherCommand,
  }),
);

export const calendarEvent = z
  .object({
    event_id: nonEmptyText,
    summary: z.string().optional(),
    location: z.unknown().optional(),
    ...eventTimes,
  })
  .refine(endsAfterStart);

export const instanceView = envelope(z.object({ items }));
export const writtenEvent = envelope(z.object({ event: calendarEvent }));

export const pagedItems = envelope(z.object({ items, has_more: z.boolean(), page_token: z.string().nullish() }));
export const writtenTask = envelope(z.object({ task: z.looseObject({ guid: nonEmptyText }) }));
/** Of a deletion only the exit code counts. */
export const deleted = envelope(z.unknown().optional());

export const documentSearch = envelope(
  z.object({ results: items.catch([]), has_more: z.boolean().catch(false), page_token: z.string().catch("") }),
);

const documentIdentity = z.object({ document_id: nonEmptyText, revision_id: z.int() });
export const fetchedDocument = envelope(z.object({ document: documentIdentity.extend({ content: z.string() }) }));
export const createdDocument = envelope(
  z.object({ document: documentIdentity.extend({ url: z.string().startsWith("https://") }) }),
);
