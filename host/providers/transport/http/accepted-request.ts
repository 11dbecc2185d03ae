import { refusedMember, SYSTEM_ROLE, withoutSystemRole } from "../../refused-parts.ts";

/**
 * What a server refused, by its address and the model: a member with any value, or with one. The server may load another
 * model under the same name.
 */
const refused = new Map<string, { parts: readonly string[]; until: number }>();
const memoryMs = 10 * 60_000;

export const forgetRefusedMembers = (): void => refused.clear();

/** Their values differ from request to request. Of the others a server may know some values. */
const refusedWhole = new Set([SYSTEM_ROLE, "max_tokens", "max_output_tokens", "prompt_cache_key"]);
const partOf = (name: string, value: unknown) => (refusedWhole.has(name) ? name : `${name} ${JSON.stringify(value)}`);

/** The Messages protocol knows no request without a limit. */
const demandsLimit = (address: string) => address.endsWith("/messages");

/** Sends a request, and sends it again without what its server doesn't know. */
export async function sendAccepted<Answer>(
  address: string,
  body: object,
  send: (accepted: object) => Promise<Answer>,
): Promise<Answer> {
  const route = `${address} ${"model" in body ? body.model : ""}`;
  const known = refused.get(route);
  let parts: readonly string[] = known && known.until > Date.now() ? known.parts : [];
  for (;;) {
    const rest = Object.fromEntries(
      Object.entries(body).filter(([name, value]) => !parts.includes(partOf(name, value))),
    );
    const accepted = parts.includes(SYSTEM_ROLE) ? withoutSystemRole(rest) : rest;
    try {
      const answer = await send(accepted);
      if (parts !== known?.parts) refused.set(route, { parts, until: Date.now() + memoryMs });
      return answer;
    } catch (failure) {
      const member = refusedMember(failure, accepted);
      if (!member || (member === "max_tokens" && demandsLimit(address))) throw failure;
      parts = [...parts, partOf(member, Reflect.get(body, member))];
    }
  }
}
