import { hash, randomUUID } from "node:crypto";
import type { ProviderItem } from "./provider-items.ts";

/**
 * An id for a tool call that came without one, such as "tc-1767225600000-0-5f2c91ab". The history knows a call by its
 * id within a turn, so one that came up twice would cost the later call and its result.
 */
export function inventToolCallId(stem: string): string {
  return `${stem}-${randomUUID().slice(0, 8)}`;
}

/**
 * Some servers number their calls anew in every turn, and others refuse a request in which an id occurs twice. The
 * first use keeps its id, so that the beginning of a request stays cached.
 */
export function withUniqueCallIds(items: readonly ProviderItem[]): ProviderItem[] {
  const used = new Set<string>();
  const sentIds = new Map<string, string>();
  return items.map((item) => {
    if (item.type === "function_call") {
      let id = item.callId;
      for (let serial = used.size; used.has(id); serial += 1) id = `${item.callId}-${serial}`;
      used.add(id);
      sentIds.set(item.callId, id);
    }
    return "callId" in item ? { ...item, callId: sentIds.get(item.callId) ?? item.callId } : item;
  });
}

/** Mistral's templates take only ids of nine letters and digits, which neither other models nor the host give. */
export function callIdFor(model: string, callId: string): string {
  const isRefused = /(?:mi[sx]|minis|codes|devs|magis|pix)tral/i.test(model) && !/^[a-z\d]{9}$/i.test(callId);
  return isRefused ? hash("sha256", callId).slice(0, 9) : callId;
}
