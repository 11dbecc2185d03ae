import { html, render } from "lit-html";
import { defineTexts } from "../../../texts/texts.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";

const t = defineTexts({
  refresh: { "zh-CN": "刷新模型与余额", "en-US": "Refresh models and balance" },
});

export interface DramaBillingRecovery {
  message: string;
  /** Reads models and balance anew. Resolves to the text that replaces the message, if it has one. */
  onRefresh(): Promise<string | undefined>;
}

/** Tells below `container`'s content why nothing was ordered, and offers the way back. Returns the function that removes it. */
export function showDramaBillingRecovery(container: HTMLElement, options: DramaBillingRecovery): () => void {
  const notice = Object.assign(document.createElement("div"), {
    className: "drama-credit-recovery drama-help",
    role: "status",
  });
  let { message } = options;
  let isReading = false;

  async function refresh(): Promise<void> {
    isReading = true;
    draw();
    try {
      message = (await options.onRefresh()) || message;
    } catch (error) {
      message = dramaAuthoringErrorMessage(error);
    }
    isReading = false;
    draw();
  }

  function draw(): void {
    render(
      html`<span>${message} </span>
        <button
          type="button"
          class="button small"
          data-drama-billing-refresh="true"
          aria-busy=${isReading}
          ?disabled=${isReading}
          @click=${refresh}
        >
          ${t("refresh")}
        </button>`,
      notice,
    );
  }

  draw();
  container.append(notice);
  return () => notice.remove();
}
