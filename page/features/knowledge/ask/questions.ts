/*
 * Takes a question from the input field to a displayed answer. A search hands the trimmed text to
 * the preflight controller, which receives answerLlmWikiQuestion as its callback, with hooks for
 * the status, the busy state and restoring the question. Each answer request begins a new turn in
 * a latest-only guard, so a superseded or cancelled one stops touching the page.
 */
import type { LlmWikiAnswerRequest, LlmWikiAnswerResponse } from "../../../../shared/knowledge/questions.ts";
import { createLlmWikiAnswerPreflightController } from "../../../capabilities/preflights/knowledge-answer.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import type { Status } from "../status-texts.ts";
import type { Workspace } from "../workspace.ts";
import { warningOf } from "./answer-notes.ts";

export interface Questions {
  /** Asks what stands in the question field. */
  search(): Promise<void>;
  /** Gives up the question that waits for its gate or its answer. */
  cancel(): void;
}

export function createQuestions(workspace: Workspace): Questions {
  const { ask, page } = workspace;
  const queries = createLatestOnlyGuard();
  const preflight = createLlmWikiAnswerPreflightController(page.preflights, {
    answer: answerLlmWikiQuestion,
    setStatus: (status) => workspace.say(status),
    setBusy(isAsking) {
      // Clearing the progress at both ends of a question keeps old figures out of the next
      // progress bar.
      Object.assign(ask, { isAsking, indexProgress: null });
      workspace.draw();
    },
    restore(question) {
      ask.question = question;
      workspace.draw();
      workspace.focus("#knowledge-question");
    },
  });

  page.api.onLlmWikiIndexProgress((progress) => {
    ask.indexProgress = progress.stage === "done" ? null : progress;
    // The bar is drawn only while a question is being asked, so progress at other times needs no
    // redraw.
    if (ask.isAsking) workspace.draw();
  });

  // Both are needed: one makes a reply already under way stale, the other withdraws a question
  // still at its gate.
  function cancel(): void {
    queries.invalidate();
    preflight.invalidate();
  }

  async function searchLlmWikiPanel(): Promise<void> {
    if (ask.isAsking) return;
    cancel();
    const question = ask.question.trim();
    if (question === "") {
      showAnswer("no-question");
      return workspace.say("noQuestion");
    }
    await preflight.request(question).catch((error) => workspace.fail("askFailed", error));
  }

  async function answerLlmWikiQuestion(question: string, searchMode: LlmWikiAnswerRequest["searchMode"]) {
    const isLatest = queries.begin();
    const isStale = () => !isLatest();
    try {
      const answer = await page.api.answerLlmWiki({ question, searchMode });
      if (isStale()) return;
      showAnswer(answer);
      if (searchMode === "auto") {
        // The question may have rebuilt the index.
        const snapshot = await page.api.getLlmWikiSnapshot();
        // Staleness is checked again after each await, since a newer question may have begun
        // meanwhile.
        if (isStale()) return;
        workspace.snapshot = snapshot;
      }
      workspace.succeed(...answerStatus(answer));
    } catch (error) {
      if (!isStale()) workspace.fail("askFailed", error);
    }
  }

  function showAnswer(answer: typeof ask.answer): void {
    ask.answer = answer;
    workspace.draw();
    // The last answer may have been read to its end, so the new one is brought back to its top.
    workspace.root.querySelector(".knowledge-results")?.scrollTo({ top: 0 });
  }

  return { search: searchLlmWikiPanel, cancel };
}

function answerStatus(answer: LlmWikiAnswerResponse): Status {
  const warning = warningOf(answer);
  // Tested first, so an insufficient answer keeps this status whether or not it has a warning.
  if (answer.mode === "insufficient") return ["insufficient", { warning }];
  return [warning ? "answeredLocally" : "answered"];
}
