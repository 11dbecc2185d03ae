// Orders pages with pictures while the host is killed and the gateway refuses the text of every other page.
import assert from "node:assert/strict";
import type { ImageToUiDocument, ImageToUiDocumentSummary } from "../../shared/image-to-ui/documents.ts";
import type { ImageToUiGenerateRequest, ImageToUiResult } from "../../shared/image-to-ui/operations.ts";
import { refusal } from "../gateway/answer.ts";
import { imageToUi } from "../gateway/image-to-ui-replies.ts";
import { createMediaFeature } from "../gateway/media/media-gateway.ts";
import type { KillableHost } from "./killable-host.ts";
import type { Scenario, Trial } from "./trial.ts";

export const orderingPages: Trial = {
  create: createScenario,
  kills: 40,
  withinMs: 6_000,
  fixedMoments: [["page asked", "page asked"]],
};

/**
 * The key by which `observe` and `reply` match a picture to its page: a prompt that holds "page
 * number 12" gives just that, which differs from "page number 1". A prompt without such words
 * gives an empty key.
 */
const wishOf = (prompt: string) => /page number \d+/.exec(prompt)?.[0] ?? "";

function createScenario(_folder: string, reach: (step: string) => void): Scenario {
  /** The wishes for whose pages the text was asked: their picture is there by then. */
  const illustrated = new Set<string>();
  const paidTwice = new Set<string>();
  // Counted over all lives of the host, because the scenario outlives them: requests 1, 3 and 5
  // are refused, 2, 4 and 6 are answered.
  let asked = 0;
  let wanted = 1;

  const request = <Value>({ ask }: KillableHost, member: string, ...args: unknown[]) =>
    ask("page", member, args) as Promise<ImageToUiResult<Value>>;

  /** The page is ordered until there is one, as by a user who tries again. */
  async function orderPage(host: KillableHost): Promise<ImageToUiDocument> {
    // Refusals for want of payment are borne at tries 0 to 2; a fourth one, or another code at
    // once, fails the trial. A new try has a new job id but the same wish, so a second payment for
    // its picture is noticed.
    for (let tries = 0; ; tries += 1) {
      const order: ImageToUiGenerateRequest = {
        jobId: crypto.randomUUID(),
        stack: "html_css",
        prompt: `page number ${wanted}`,
        inputMode: "text",
        inputIds: [],
        assetBudget: 1,
      };
      const made = await request<ImageToUiDocument>(host, "generate", order);
      if (made.ok) {
        wanted += 1;
        return made.value;
      }
      assert(made.code === "provider_unpaid" && tries < 3, `The page failed with ${made.code}.`);
    }
  }

  return {
    features: [
      createMediaFeature({
        // The record comes before `reach`, which may kill the host, so that the check at the next
        // start already knows of it.
        observe(step, prompt) {
          if (illustrated.has(wishOf(prompt))) paidTwice.add(wishOf(prompt));
          reach(step);
        },
      }),
    ],
    reply(call) {
      const [message] = call.turns.filter((turn) => turn.kind === "message" && turn.role === "user");
      const prompt = message?.kind === "message" ? message.text : "";
      if (prompt.startsWith("# Stack: ")) {
        assert(prompt.includes("# Prepared pictures"), "A page is to have no picture.");
        // Noted before the kill and before the refusal: a page whose text failed counts as
        // illustrated too, and its next try must not pay for a picture.
        illustrated.add(wishOf(prompt));
        asked += 1;
        reach("page asked");
        if (asked % 2 === 1) return refusal(402, "payment_required", "No credit");
      }
      return imageToUi.reply!(prompt, [], call)!;
    },
    async checkStart(host) {
      assert.deepEqual([...paidTwice], [], "The picture of a page was paid for again.");
      // The count comes from the host, not from memory: with page 3 stored but unacknowledged,
      // `wanted` is still 3, the list holds three, and the next order is for page 4 instead of a
      // second page 3.
      const listed = await request<ImageToUiDocumentSummary[]>(host, "list");
      assert(listed.ok);
      // The last one may have been stored without being acknowledged.
      wanted = listed.value.length + 1;
    },
    async work(host) {
      for (;;) await orderPage(host);
    },
    async finish(host) {
      const { revisions } = await orderPage(host);
      // The first revision must carry its picture within the HTML, as a data URL.
      assert.match(revisions[0]!.html, /data:image\/webp/);
      assert.deepEqual([...paidTwice], [], "The picture of a page was paid for again.");
    },
  };
}
