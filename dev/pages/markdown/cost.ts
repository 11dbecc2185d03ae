// Measures rendering for `dev/bench/markdown.ts`, which opens this page. Each time is the least of several runs, since
// what else the machine does only ever adds to it.
import MarkdownIt from "markdown-it";
import { renderMarkdownInto } from "../../../page/conversation/text/markdown/render-markdown.ts";
import { renderConversationMarkdownInto } from "../../../page/conversation/text/streaming/conversation-markdown.ts";

export interface MarkdownCost {
  /** Milliseconds to build the elements of the whole text. */
  whole: number;
  /** The same with markdown-it. */
  reference: number;
  /** Milliseconds that each piece takes to show, layout included. */
  pieces: number[];
}

declare global {
  var measureMarkdown: (text: string, pieces: number) => Promise<MarkdownCost>;
}

const main = document.querySelector("main") as HTMLElement;
const markdownIt = new MarkdownIt();

// The page paces text for its fade-in; pieces of this size would come ten times as fast.
document.documentElement.toggleAttribute("data-reduce-motion", true);

globalThis.measureMarkdown = async (text, pieces) => {
  const whole: number[] = [];
  const reference: number[] = [];
  for (let run = 0; run < 30; run++) {
    whole.push(timed((answer) => renderMarkdownInto(answer, text)));
    reference.push(
      timed((answer) => {
        answer.innerHTML = markdownIt.render(text);
      }),
    );
  }
  const runs = [await typed(text, pieces), await typed(text, pieces), await typed(text, pieces)];
  return {
    whole: Math.min(...whole),
    reference: Math.min(...reference),
    pieces: runs[0]!.map((_, piece) => Math.min(...runs.map((times) => times[piece]!))),
  };
};

function timed(run: (answer: HTMLElement) => void): number {
  const answer = document.createElement("article");
  const start = performance.now();
  run(answer);
  return performance.now() - start;
}

async function typed(text: string, pieces: number): Promise<number[]> {
  const answer = document.createElement("article");
  answer.className = "answer";
  main.replaceChildren(answer);
  const times: number[] = [];
  for (let piece = 1; piece <= pieces; piece++) {
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    renderConversationMarkdownInto(answer, text.slice(0, (text.length * piece) / pieces), [], piece < pieces);
    answer.getBoundingClientRect();
    times.push(performance.now() - start);
  }
  return times;
}
