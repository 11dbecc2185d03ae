import { isWikiEmbeddingConnected } from "../../../shared/publishing/cloudflare.ts";
import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import { createPreflight, type PreflightServices } from "./preflight.ts";

export type KnowledgeAnswerStatus =
  "checking" | "reading-answering" | "local-search" | "setup-needed" | "restore-ask-again";

export interface KnowledgeAnswerPanel {
  answer(question: string, mode: "auto" | "local-text"): Promise<unknown>;
  setStatus?(status: KnowledgeAnswerStatus): void;
  setBusy?(busy: boolean): void;
  /** Workers AI is set up now: the user asks again. */
  restore?(question: string): void;
}

export interface KnowledgeAnswerPreflight {
  /** Rejects when the check or the answer of the latest question fails. */
  request(question: string): Promise<void>;
  /** Drops the running question, and its gate. */
  invalidate(): void;
  isLocalTextAccepted(): boolean;
}

/**
 * Without Workers AI a question offers local search once; the choice holds until Workers AI is ready again. A user who
 * passes over the offer gets the ordinary answer, for which the host searches by words.
 */
export function createLlmWikiAnswerPreflightController(
  { gates, reads }: PreflightServices,
  panel: KnowledgeAnswerPanel,
): KnowledgeAnswerPreflight {
  const preflight = createPreflight(gates);
  const questions = createLatestOnlyGuard();
  let isLocalTextAccepted = false;
  let wasOffered = false;

  function show(status: KnowledgeAnswerStatus, busy: boolean): void {
    panel.setStatus?.(status);
    panel.setBusy?.(busy);
  }

  async function request(question: string): Promise<void> {
    const isCurrent = questions.begin();
    const whileBusy = async (status: KnowledgeAnswerStatus, work: () => Promise<unknown>) => {
      show(status, true);
      try {
        await work();
      } catch (error) {
        if (isCurrent()) throw error;
      } finally {
        if (isCurrent()) panel.setBusy?.(false);
      }
    };
    const answer = () =>
      isLocalTextAccepted
        ? whileBusy("local-search", () => panel.answer(question, "local-text"))
        : whileBusy("reading-answering", () => panel.answer(question, "auto"));

    await whileBusy("checking", async () => {
      const mayAnswer = await preflight.request({
        gate: { capability: "cloudflare.workers_ai", source: "doz-ariz.semantic-search", mode: "soft" },
        async isReady() {
          if (isWikiEmbeddingConnected(await reads.cfGetConfig())) {
            isLocalTextAccepted = false;
            wasOffered = false;
            return true;
          }
          if (wasOffered) return true;
          if (isCurrent()) {
            wasOffered = true;
            show("setup-needed", false);
          }
          return false;
        },
        restore() {
          show("restore-ask-again", false);
          panel.restore?.(question);
        },
        fallback() {
          isLocalTextAccepted = true;
          return answer();
        },
      });
      if (mayAnswer) await answer();
    });
  }

  return {
    request,
    invalidate() {
      questions.invalidate();
      preflight.invalidate();
      panel.setBusy?.(false);
    },
    isLocalTextAccepted: () => isLocalTextAccepted,
  };
}
