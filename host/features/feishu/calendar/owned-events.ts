/*
 * Keeps a durable record, per account, of the events this application created and of each create
 * it has begun. A create moves through it in steps: beginCreate stores a pending receipt or
 * answers from an earlier one, and then either completeCreate or markCreateUncertain settles it.
 * Changes run one at a time through a queue as read, change and write of the whole file. The
 * adapter asks the same record for the owned ids before it updates or deletes anything.
 */
import { z } from "zod";
import { nonEmptyText } from "../../../../shared/schemas.ts";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { AccountFile } from "../account-file.ts";
import type { VerifiedLarkProfileContext } from "../client/profile.ts";
import { corruptFileError, idempotencyConflict, invalidInput, uncertainWrite } from "../errors.ts";
import { byText } from "./selection.ts";

const OwnedEvent = z.strictObject({ calendarId: nonEmptyText, eventId: nonEmptyText });
type OwnedEvent = z.infer<typeof OwnedEvent>;

const CreateRequest = z.strictObject({
  mutationId: nonEmptyText.max(128),
  calendarId: nonEmptyText,
  payloadHash: z.string().regex(/^[0-9a-f]{64}$/),
});
type CreateRequest = z.infer<typeof CreateRequest>;

/**
 * The key must equal the mutation id, and an applied receipt must name its event. One receipt that
 * breaks this makes the whole registry unreadable, not just that entry.
 */
const CreateReceipt = CreateRequest.extend({
  idempotencyKey: z.string(),
  state: z.enum(["pending", "uncertain", "applied"]),
  eventId: nonEmptyText.nullable(),
}).refine((one) => one.idempotencyKey === one.mutationId && (one.state !== "applied" || one.eventId !== null));

/**
 * Loose, so members unknown to this code survive when the file is written back. A file without
 * receipts gets a new list of its own, which matters because changes push into it.
 */
const Registry = z.looseObject({
  events: z.array(OwnedEvent),
  createMutations: z.array(CreateReceipt).default(() => []),
});
type Registry = z.infer<typeof Registry>;

const isSameEvent = (one: OwnedEvent, other: OwnedEvent) =>
  one.calendarId === other.calendarId && one.eventId === other.eventId;

/** The proof of which events this application has created: no other may be changed, and none is created twice. */
export class DurableOwnedCalendarEventRegistry {
  readonly context: VerifiedLarkProfileContext;
  readonly #file: AccountFile<Registry>;
  readonly #enqueue = createSerialQueue();

  constructor(context: VerifiedLarkProfileContext, folder: string) {
    const parse = (content: unknown) => Registry.safeParse(content).data;
    this.context = context;
    // Starting afresh would forget the receipts, and let a repeated create through.
    this.#file = new AccountFile({ folder, context, name: "calendar-registry", parse, keepsCorruptFile: true });
  }

  /** Without a readable registry every event counts as somebody else's. */
  async ownedEventIds(calendarId: string): Promise<Set<string>> {
    // Reads the file directly instead of through the queue, so it doesn't wait for changes that
    // are still queued.
    const events = (await this.#file.read().catch(() => null))?.events ?? [];
    return new Set(events.filter((event) => event.calendarId === calendarId).map(({ eventId }) => eventId));
  }

  /**
   * Has three outcomes: "dispatch" for a new mutation, which the caller must now send; "replay"
   * with the event id for one already applied; and an error for a conflict or an unknown outcome.
   * The receipt is on disk before "dispatch" is returned.
   */
  async beginCreate(request: CreateRequest) {
    if (!CreateRequest.safeParse(request).success)
      throw invalidInput("agenda.invalidCalendarMutation", "calendar-create-receipt-input");
    const { mutationId, calendarId, payloadHash } = request;
    return this.#change(({ createMutations }) => {
      const earlier = createMutations.find((receipt) => receipt.mutationId === mutationId);
      if (!earlier) {
        const idempotencyKey = mutationId;
        createMutations.push({ mutationId, calendarId, payloadHash, idempotencyKey, state: "pending", eventId: null });
        return { kind: "dispatch", idempotencyKey } as const;
      }
      // Checked before the state, so reusing an id for other content is reported as a conflict
      // even while the first create is unsettled.
      if (earlier.calendarId !== calendarId || earlier.payloadHash !== payloadHash)
        throw idempotencyConflict("calendar-create-conflict");
      // Pending and uncertain are treated alike: the event may exist, so the create is neither
      // sent again nor reported as done.
      if (earlier.state !== "applied" || !earlier.eventId) throw uncertainWrite("calendar-create-uncertain");
      return { kind: "replay", eventId: earlier.eventId } as const;
    });
  }

  /**
   * The receipt and the owned event change in one write, so an applied create doesn't end up
   * without its ownership. Completing the same create again adds no second entry.
   */
  completeCreate(request: CreateRequest, eventId: string): Promise<void> {
    return this.#change((registry) => {
      Object.assign(receiptOf(registry, request), { state: "applied", eventId });
      const event = { calendarId: request.calendarId, eventId };
      if (!registry.events.some((owned) => isSameEvent(owned, event))) registry.events.push(event);
    });
  }

  markCreateUncertain(request: CreateRequest): Promise<void> {
    return this.#change((registry) => {
      const receipt = receiptOf(registry, request);
      // An applied receipt must not fall back to uncertain, which would lose a known result.
      if (receipt.state === "applied") throw corruptFileError("calendar-registry-receipt");
      receipt.state = "uncertain";
    });
  }

  /** The event's receipt stays, so a repeat of its create still sends nothing. */
  forget(event: OwnedEvent): Promise<void> {
    return this.#change((registry) => {
      registry.events = registry.events.filter((owned) => !isSameEvent(owned, event));
    });
  }

  /**
   * The whole read, change and write is one queued task. If two ran at once, the later write would
   * erase the receipt of the earlier. A change that throws leaves the file as it was, because the
   * write comes after it.
   */
  #change<Result>(change: (registry: Registry) => Result): Promise<Result> {
    return this.#enqueue(async () => {
      const registry = (await this.#file.read()) ?? { events: [], createMutations: [] };
      const result = change(registry);
      // The sorting makes the stored order depend on the content alone and not on the order in
      // which events were added.
      registry.events.sort(
        (one, other) => byText(one.calendarId, other.calendarId) || byText(one.eventId, other.eventId),
      );
      registry.createMutations.sort((one, other) => byText(one.mutationId, other.mutationId));
      await this.#file.write(registry);
      return result;
    });
  }
}

function receiptOf({ createMutations }: Registry, { mutationId, calendarId, payloadHash }: CreateRequest) {
  const receipt = createMutations.find((one) => one.mutationId === mutationId);
  // The optional access covers a missing receipt too: undefined differs from any calendar id. Past
  // this check the receipt is known to exist and to match the request.
  if (receipt?.calendarId !== calendarId || receipt.payloadHash !== payloadHash)
    throw corruptFileError("calendar-registry-receipt");
  return receipt;
}
