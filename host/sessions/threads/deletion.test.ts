import { expect, test, vi } from "vitest";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { answerSessionRequests } from "../session-requests.ts";

test("many deletions at once share their saves, and others have their turn between them", async () => {
  const host = createTestHost();
  const page = {} as CorvantaApi;
  answerSessionRequests(
    { answer: (_members, handlers) => void Object.assign(page, handlers), expectAnswered() {} },
    host,
  );
  const ids = Array.from({ length: 20 }, (_, number) => addTestSession(host, `thread-${number}`).id);
  const writes = vi.spyOn(host.workbenchStateWriter, "writeAsync");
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
  expect(writes.mock.calls.length).toBeLessThan(ids.length / 2);
});
