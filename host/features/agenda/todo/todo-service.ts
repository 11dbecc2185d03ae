import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import type { AgendaMutation, AgendaMutationResult } from "../../../../shared/agenda/mutations.ts";
import { MINUTE_MS } from "../../../../shared/zoned-time.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { invalidInput } from "../refusals.ts";
import type { AgendaStore } from "../store/agenda-store.ts";
import { parseTodoCommand, type TodoChange, type TodoReading } from "./grammar.ts";

const CANDIDATE_LIFETIME_MS = 10 * MINUTE_MS;

export interface AgendaTodoOptions {
  now(): string;
  timezone: string;
  createId(): string;
  maxCandidates?: number;
}

export interface AgendaTodoCandidate {
  candidateId: string;
  intent: "create" | "update";
  /** The title that the item will have. */
  preview: string;
  itemId: string | null;
  expiresAt: string;
  mutation: AgendaMutation;
}

export interface AgendaTodoParseResult extends Omit<TodoReading, "change"> {
  candidate: AgendaTodoCandidate | null;
}

/** Turns a "/todo" line into a candidate, which changes the agenda only once it is confirmed. */
export class AgendaTodoService {
  readonly #store: AgendaStore;
  readonly #options: AgendaTodoOptions;
  readonly #capacity: number;
  /**
   * The zone stays beside the candidate because the mutation must be applied in the zone it was
   * read in, which a caller may have set for that one parse.
   */
  readonly #pending = new Map<string, { candidate: AgendaTodoCandidate; timezone: string }>();
  readonly #confirmed = new Map<string, AgendaMutationResult>();
  readonly #confirming = new SingleFlight<{ result: AgendaMutationResult; applied: boolean }, string>();

  constructor(store: AgendaStore, options: AgendaTodoOptions) {
    const { maxCandidates = Number.NaN } = options;
    this.#store = store;
    this.#options = options;
    // Fractions are rounded down and the result is held between 1 and 512: 2.7 gives 2, 0 gives 1
    // and 9999 gives 512. A missing or infinite value gives 128.
    this.#capacity = Number.isFinite(maxCandidates) ? Math.min(Math.max(Math.floor(maxCandidates), 1), 512) : 128;
  }

  parse(
    text: string,
    items: readonly AgendaItem[] = [],
    context: { now?: string; timezone?: string } = {},
  ): AgendaTodoParseResult {
    const { now = this.#options.now(), timezone = this.#options.timezone } = context;
    // Expired candidates are dropped here so that they don't take the place of fresh ones.
    // Confirming checks the expiry again, since no parse need have come in between.
    for (const [id, { candidate }] of this.#pending) if (this.#hasExpired(candidate)) this.#pending.delete(id);
    const { change, ...reading } = parseTodoCommand(text, { now, timezone, items });
    const candidate = change && this.#createCandidate(change, now);
    if (candidate) this.#keep(this.#pending, candidate.candidateId, { candidate, timezone });
    return { candidate, ...reading };
  }

  /** `applied` is true only for the call that made the change. */
  async confirmWithStatus(candidateId: string): Promise<{ result: AgendaMutationResult; applied: boolean }> {
    // Looked up before the expiry is checked, so a confirmed candidate keeps answering after its
    // ten minutes for as long as its result is kept.
    const result = this.#confirmed.get(candidateId);
    if (result) return { result, applied: false };
    const running = this.#confirming.running(candidateId);
    if (running) return { ...(await running), applied: false };
    // Nothing is awaited between the look at the running call and this start, so two calls for one
    // id can't both begin a write.
    return this.#confirming.run(candidateId, () => this.#confirmPending(candidateId));
  }

  async #confirmPending(candidateId: string) {
    const pending = this.#pending.get(candidateId);
    if (!pending) throw invalidInput("agenda.todoCandidateMissing", "agenda-todo-confirm");
    const { candidate, timezone } = pending;
    if (this.#hasExpired(candidate)) {
      this.#pending.delete(candidateId);
      throw invalidInput("agenda.todoExpired", "agenda-todo-confirm");
    }
    // The mutation id is derived from the candidate id, so a retry finds the result of a write
    // that the store had already recorded and doesn't repeat it.
    const earlier = await this.#store.getMutationResult(candidate.mutation.mutationId);
    const result = earlier ?? (await this.#store.mutate(candidate.mutation, timezone));
    this.#keep(this.#confirmed, candidateId, result);
    // Reached only after the store has answered. If the write throws, the candidate stays pending
    // and can be confirmed again until it expires.
    this.#pending.delete(candidateId);
    return { result, applied: !earlier };
  }

  /**
   * An update carries the revision of the item as it was when the line was read, which ties the
   * mutation to that state. A new item has neither an id nor a revision yet.
   */
  #createCandidate({ item, patch }: TodoChange, requestedAt: string): AgendaTodoCandidate {
    const candidateId = this.#options.createId();
    const intent = item ? "update" : "create";
    const itemId = item?.id ?? null;
    return {
      candidateId,
      intent,
      preview: patch.title,
      itemId,
      expiresAt: new Date(Date.parse(this.#options.now()) + CANDIDATE_LIFETIME_MS).toISOString(),
      mutation: {
        mutationId: `${candidateId}:mutation`,
        kind: intent,
        itemId,
        expectedRevision: item?.revision ?? null,
        patch,
        requestedAt,
      },
    };
  }

  #hasExpired({ expiresAt }: AgendaTodoCandidate): boolean {
    // The moment of expiry itself already counts as expired.
    return Date.parse(expiresAt) <= Date.parse(this.#options.now());
  }

  /** The oldest entry makes room. */
  #keep<Value>(entries: Map<string, Value>, candidateId: string, value: Value): void {
    // A Map yields its keys in the order of insertion, so the first key is the oldest. Making room
    // before adding keeps the size within the capacity.
    if (entries.size >= this.#capacity) entries.delete(entries.keys().next().value!);
    entries.set(candidateId, value);
  }
}
