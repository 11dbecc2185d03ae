import { expect, test } from "vitest";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { answerSessionRequests } from "../session-requests.ts";

test("many threads go with one request, and those that are gone already are no reason to keep the others", async () => {
  const host = createTestHost();
  const [first, second, kept] = ["first", "second", "kept"].map((id) => addTestSession(host, id).id);
  expect(await host.deleteSessions([first!, "gone", second!])).toEqual([first, "gone", second]);
  expect([...host.sessions.keys()]).toEqual([kept]);
  expect(host.recentSessions.some(({ id }) => id === first || id === second)).toBe(false);
});

test("others have their turn between many deletions at once", async () => {
  const host = createTestHost();
  const page = {} as CorvantaApi;
  answerSessionRequests(
    { answer: (_members, handlers) => void Object.assign(page, handlers), expectAnswered() {} },
    host,
  );
  const ids = Array.from({ length: 20 }, (_, number) => addTestSession(host, `thread-${number}`).id);
  const left = new Set<number>();
  let isOver = false;
  const watch = () => {
    left.add(host.sessions.size);
    if (!isOver) setImmediate(watch);
  };
  watch();
  const answers = await Promise.all(ids.map((sessionId) => page.deleteSession({ sessionId })));
  isOver = true;
  expect(answers.map(({ deleted }) => deleted)).toEqual(ids.map(() => true));
  expect(left.size).toBeGreaterThanOrEqual(ids.length);
});
