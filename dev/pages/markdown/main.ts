// Types a long answer as it arrives from a model, to be looked at in both themes.
import { html, render } from "lit-html";
import { segmentedChoice } from "../../../page/controls/choice.ts";
import { renderConversationMarkdownInto } from "../../../page/conversation/text/streaming/conversation-markdown.ts";
import { createSmoothTextStream } from "../../../page/conversation/text/streaming/smooth-text.ts";

const sample = await (await fetch(new URL("./sample.md", import.meta.url))).text();
const skills = [{ id: "quarterly-report", name: "季度报告" }];
const main = document.querySelector("main") as HTMLElement;
const root = document.documentElement;
const chunk = 40;

/**
 * `newAnswer` writes into `main`, so `main` has to be set before this line.
 */
let answer = newAnswer();
let received = 0;
let outcome = "";
let arriving: ReturnType<typeof setInterval> | undefined;
/**
 * The stream calls back with text to show between arrivals. Its `complete` is the opposite of the
 * `streaming` that `show` expects.
 */
const stream = createSmoothTextStream((_key, visible, complete) => show(visible, !complete));
draw();
// With `#whole` the sample is rendered in one go, without timer or pacing, and compared straight
// away.
if (location.hash === "#whole") show(sample, false);
else type();

function newAnswer(): HTMLElement {
  const element = document.createElement("article");
  element.className = "answer";
  main.replaceChildren(element);
  return element;
}

function type(): void {
  clearInterval(arriving);
  // Each run uses the same key, so the former run is discarded before a new article takes its
  // place.
  stream.discard("answer");
  answer = newAnswer();
  received = 0;
  outcome = "";
  draw();
  arriving = setInterval(() => {
    // This may pass the end: at 990 of 1000 characters, a step of 30 gives 1020. `slice` still
    // returns the whole text and the `>=` test still holds.
    received += Math.ceil(Math.random() * chunk);
    const isDone = received >= sample.length;
    if (isDone) clearInterval(arriving);
    const visible = stream.text("answer", sample.slice(0, received), isDone);
    // After the last piece the answer stays in streaming mode while the stream has text pending;
    // the callback above can then finish it.
    show(visible, !isDone || stream.pending("answer"));
  }, 50);
}

function show(text: string, streaming: boolean): void {
  // Measured before rendering, because new text raises `scrollHeight`. With a height of 2000, a
  // view of 800 and a scroll position of 1100, 100 pixels remain and the view follows; at 1000,
  // 200 remain and the reader is left in place.
  const follows = main.scrollHeight - main.scrollTop - main.clientHeight < 120;
  renderConversationMarkdownInto(answer, text, skills, streaming, stream.revised("answer"));
  if (follows && streaming) main.scrollTop = main.scrollHeight;
  if (!streaming) compare();
}

/** Says beside the controls whether the typed answer has come out as one that is rendered at once. */
function compare(): void {
  const whole = document.createElement("article");
  renderConversationMarkdownInto(whole, sample, skills);
  // The numbers in tooltip ids can differ between two renderings of the same text, so they are
  // left out of the comparison.
  const withoutIds = (element: Element) => element.innerHTML.replace(/md-local-file-tooltip-\d+/g, "");
  // Works on a copy, so that taking out the reveal wrappers leaves the visible answer alone.
  const settled = answer.cloneNode(true) as Element;
  // The list from `querySelectorAll` is static, so replacing elements during the loop skips none,
  // nested wrappers included.
  for (const wrapper of settled.querySelectorAll("[data-stream-reveal]")) wrapper.replaceWith(...wrapper.childNodes);
  outcome = withoutIds(settled) === withoutIds(whole) ? "与一次渲染的结果相同" : "与一次渲染的结果不同";
  draw();
}

function draw(): void {
  const theme = root.dataset.theme ?? "dark";
  render(
    html`
      ${segmentedChoice({
        label: "主题",
        value: theme,
        options: [
          { value: "light", label: "浅色" },
          { value: "dark", label: "深色" },
        ],
        choose: (chosen) => {
          root.dataset.theme = chosen;
          draw();
        },
      })}
      <button class="button" @click=${type}>重新输入</button>
      <span class="hint">${outcome}</span>
    `,
    document.querySelector("header") as HTMLElement,
  );
}
