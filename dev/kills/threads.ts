/*
 * Makes random changes to a set of threads and holds the host to those that it acknowledged.
 * `change` sends one change at a time and enters it in `threads` or `deleted` once the host has
 * answered; `checkStart` compares these records with what a new host shows. A change cut off by a
 * kill stays in `open`, is exempt from that comparison, and goes first in the next life. Before
 * new changes, `resumeAll` carries interrupted turns on; after them, `answerAll` checks the whole
 * conversations.
 */
import assert from "node:assert/strict";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { carryOn } from "./carry-on.ts";
import type { KillableHost } from "./killable-host.ts";
import type { CreateScenario, Trial } from "./trial.ts";

interface Acknowledged {
  title?: string;
  prompts: string[];
}

const mostThreads = 6;
const answer = "Noted, and nothing else to do.";

const create: CreateScenario = (folder, reach) => {
  const threads = new Map<string, Acknowledged>();
  const deleted = new Set<string>();
  let count = 0;
  /** The change that was sent and not acknowledged. It may or may not have been made, and is sent again. */
  let open: { sessionId?: string; make(host: KillableHost): Promise<void> } | null = null;

  function nextChange(): NonNullable<typeof open> {
    const name = `number ${++count}`;
    // With no threads the index is 0 and both names stay undefined, which leads to a creation
    // below.
    const [sessionId, thread] = [...threads][Math.floor(Math.random() * threads.size)] ?? [];
    // The kind follows the count, so it repeats every five changes: 5 creates, 6 prompts, 7
    // renames, 8 prompts, 9 deletes. A delete with fewer than six threads becomes a creation.
    const kind = (["create", "prompt", "rename", "prompt", "delete"] as const)[count % 5];
    if (!sessionId || !thread || kind === "create" || (kind === "delete" && threads.size < mostThreads)) {
      // Done here and not in `make`, which may run again after a kill: making the same folder
      // twice would throw.
      mkdirSync(join(folder, name));
      return {
        async make(host) {
          threads.set((await host.page.createSessionDraft(join(folder, name))).id, { prompts: [] });
          reach("created");
        },
      };
    }
    const changes = {
      async prompt(host: KillableHost) {
        // `count` is read when the request is sent. It stands still while a change is open, so a
        // repeated prompt has the same mutation id.
        const request = { sessionId, prompt: name, mutationId: `mutation-${count}`, attachments: [] };
        const { status } = await host.page.enqueuePrompt(request);
        assert.notEqual(status, "rejected");
        // Recorded after the answer and before `reach`, which may kill the host: the next start
        // must then hold this prompt.
        thread.prompts.push(name);
        reach("prompted");
      },
      async rename(host: KillableHost) {
        await host.page.renameSession({ sessionId, title: name });
        thread.title = name;
        reach("renamed");
      },
      async delete(host: KillableHost) {
        await host.page.deleteSession({ sessionId });
        threads.delete(sessionId);
        deleted.add(sessionId);
        reach("deleted");
      },
    };
    return { sessionId, make: changes[kind!] };
  }

  async function change(host: KillableHost): Promise<void> {
    // A change left by an earlier life is repeated before a new one is drawn; `open` is cleared
    // only once `make` has succeeded.
    open ??= nextChange();
    await open.make(host);
    open = null;
  }

  async function checkStart(host: KillableHost): Promise<void> {
    const listed = await host.ask("listed");
    for (const sessionId of deleted) assert(!listed.some(({ id }) => id === sessionId), "A deleted thread is back.");
    for (const [sessionId, { title, prompts }] of threads) {
      const thread = await host.ask("thread", sessionId);
      const isOpen = sessionId === open?.sessionId;
      // A start drops the drafts in which nothing has happened.
      if (!thread && !title && prompts.length === 0) {
        threads.delete(sessionId);
        if (isOpen) open = null;
        continue;
      }
      // Its last change may or may not have been made, so neither title nor prompts can be
      // foretold.
      if (isOpen) continue;
      const rows = listed.filter(({ id }) => id === sessionId);
      assert(thread && rows.length === 1, `Thread ${sessionId} is listed ${rows.length} times.`);
      if (title) assert.deepEqual([thread.title, rows[0]?.title], [title, title]);
      assert.deepEqual(
        thread.prompts.map(({ prompt }) => prompt),
        prompts,
      );
    }
  }

  /** A new prompt would take the place of an interrupted turn. */
  async function resumeAll(host: KillableHost): Promise<void> {
    // A thread may be gone although it is still recorded, when its deletion was made but not
    // acknowledged.
    for (const sessionId of threads.keys()) if (await host.ask("thread", sessionId)) await carryOn(host, sessionId);
  }

  async function answerAll(host: KillableHost): Promise<void> {
    for (const [sessionId, { prompts }] of threads) {
      const { messages } = await carryOn(host, sessionId);
      // The model begins anew behind the half answer that a kill has left.
      const conversation = messages.filter(({ role, content }) => role === "user" || content.endsWith(answer));
      // Each prompt must be there once, in order, and be followed by one full answer: two prompts
      // give four entries. Text in front of the answer is ignored.
      assert.deepEqual(
        conversation.map(({ role, content }) => (role === "user" ? content : answer)),
        prompts.flatMap((prompt) => [prompt, answer]),
      );
    }
  }

  return {
    checkStart,
    reply: () => ({ text: answer }),
    async work(host) {
      await resumeAll(host);
      while (true) {
        for (let burst = 0; burst < 6; burst++) await change(host);
        await answerAll(host);
      }
    },
    async finish(host) {
      await resumeAll(host);
      await change(host);
      await answerAll(host);
      // No change is open by now, so no thread is exempt from this check.
      await checkStart(host);
    },
  };
};

/** Creates, renames, deletes and prompts: each start holds all that was acknowledged, once. */
export const changingThreads: Trial = {
  create,
  kills: 300,
  withinMs: 1_000,
  fixedMoments: [["prompted", "renamed", "deleted"]],
};
