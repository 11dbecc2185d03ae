import { refusedMember, SYSTEM_ROLE, withoutSystemRole } from "../../refused-parts.ts";

/** Names of members, by address and model. The server may load another model under the same name. */
const refused = new Map<string, { members: readonly string[]; until: number }>();
const memoryMs = 10 * 60_000;

/** Sends a request, and sends it again without what its server doesn't know. */
export async function sendAccepted<Answer>(
  address: string,
  body: object,
  send: (accepted: object) => Promise<Answer>,
): Promise<Answer> {
  const route = `${address} ${"model" in body ? body.model : ""}`;
  const known = refused.get(route);
  let members: readonly string[] = known && known.until > Date.now() ? known.members : [];
  for (;;) {
    const rest = Object.fromEntries(Object.entries(body).filter(([name]) => !members.includes(name)));
    const accepted = members.includes(SYSTEM_ROLE) ? withoutSystemRole(rest) : rest;
    try {
      const answer = await send(accepted);
      if (members !== known?.members) refused.set(route, { members, until: Date.now() + memoryMs });
      return answer;
    } catch (failure) {
      const member = refusedMember(failure, accepted);
      if (!member) throw failure;
      members = [...members, member];
    }
  }
}
