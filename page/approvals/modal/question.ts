// A question with numbered answers and a field for any other. Its state stays with its container from draw to draw.
import { html, nothing, render, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { keepText, keptText } from "../../controls/kept-edits.ts";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  custom: { "zh-CN": "自定义输入", "en-US": "Custom response" },
  send: { "zh-CN": "发送", "en-US": "Send" },
  submitting: { "zh-CN": "正在提交…", "en-US": "Submitting…" },
  failed: {
    "zh-CN": "未能提交，输入已保留，请重试。",
    "en-US": "Could not submit. Your response is preserved; retry.",
  },
});

/** Resolves to true if the answer was taken. */
export type Answer = () => Promise<boolean>;

export interface Question {
  /** A new key starts the question afresh and drops the outcome of an answer under way. */
  key: string;
  /** A half-typed reply is kept under it, also while another thread is viewed. */
  identity: string;
  text: string;
  options(submit: (answer: Answer) => void): (TemplateResult | null)[];
  placeholder: string;
  respond(text: string): Promise<boolean>;
}

interface Asked {
  question: Question;
  reply: string;
  status: "submitting" | "failed" | null;
}

const asked = new WeakMap<HTMLElement, Asked>();

export function askQuestion(container: HTMLElement, question: Question): void {
  if (asked.get(container)?.question.key === question.key) return;
  const current: Asked = { question, reply: keptText(question.identity), status: null };
  asked.set(container, current);

  async function submit(answer: Answer): Promise<void> {
    if (current.status === "submitting") return;
    current.status = "submitting";
    draw();
    // A refusal and a failure come to the same line: the question stays, to be answered again.
    current.status = (await answer().catch(() => false)) ? null : "failed";
    draw();
  }

  function sendReply(event: SubmitEvent): void {
    event.preventDefault();
    if (current.reply.trim() === "") return;
    void submit(async () => {
      const isTaken = await question.respond(current.reply.trim());
      if (isTaken) keepReply("");
      return isTaken;
    });
  }

  function keepReply(reply: string): void {
    current.reply = reply;
    keepText(question.identity, reply);
  }

  function type({ target }: Event): void {
    keepReply((target as HTMLInputElement).value);
    draw();
  }

  function draw(): void {
    if (asked.get(container) !== current) return;
    const { reply, status } = current;
    const busy = status === "submitting";
    container.ariaBusy = String(busy);
    render(
      html`<p class="question-text">${question.text}</p>
        <fieldset ?disabled=${busy}>
          <div class="question-options" ?inert=${busy}>${question.options(submit)}</div>
          <form @submit=${sendReply}>
            <input class="input" placeholder=${question.placeholder} aria-label=${t("custom")} .value=${live(reply)} @input=${type} />
            <button class="button" ?disabled=${reply.trim() === ""}>${t("send")}</button>
          </form>
        </fieldset>
        <p class="question-status" role="status">${status ? t(status) : nothing}</p>`,
      container,
    );
  }
  draw();
}

export function questionOption(number: number, label: string, choose: () => void, description = ""): TemplateResult {
  return html`<button type="button" class="list-row question-option" @click=${choose}>
    <span aria-hidden="true">${number}</span>
    <span>${label}${description && html`<small>${description}</small>`}</span>
  </button>`;
}
