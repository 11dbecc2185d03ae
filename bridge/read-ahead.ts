import type { PageTransport } from "../shared/window/page-transport.ts";

type Question = [channel: string, ...args: unknown[]];

/** A start that has failed leaves answers that nobody fetched. */
const keptFor = 10_000;

/**
 * What a page asks first is known while its script is still loading. `ask` puts these questions to the host, and each
 * answer waits for the page's own request, which gets it once. After an event of `outdatedBy` the host is asked anew.
 */
export function readAhead(transport: PageTransport, outdatedBy: string) {
  const answers = new Map<string, Promise<unknown>>();
  const channels = new Set<string>();
  const reading: PageTransport = {
    ...transport,
    request(...question) {
      // Most requests are others, and one may hold a recording of an hour.
      if (answers.size === 0 || !channels.has(question[0])) return transport.request(...question);
      const key = JSON.stringify(question);
      const answer = answers.get(key) ?? transport.request(...question);
      answers.delete(key);
      return answer;
    },
  };
  function ask(questions: readonly Question[]): void {
    transport.listen(outdatedBy, () => answers.clear());
    setTimeout(() => answers.clear(), keptFor);
    for (const question of questions) {
      const answer = transport.request(...question);
      // A failure is told to whoever asks for the answer.
      answer.catch(() => {});
      answers.set(JSON.stringify(question), answer);
      channels.add(question[0]);
    }
  }
  return { transport: reading, ask };
}
