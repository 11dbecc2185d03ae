import { html, type TemplateResult } from "lit-html";

export interface Tabs<Tab extends string> {
  /** Unique in the page: a tab has the id "name-tab-value", its view "name-value". */
  name: string;
  /** For assistive technology. */
  label: string;
  value: Tab;
  options: readonly { value: Tab; label: unknown }[];
  choose(tab: Tab): void;
}

/** A row of tabs. It is one stop for Tab; the arrows, Home and End choose within it. */
export function tabList<Tab extends string>({ name, label, value, options, choose }: Tabs<Tab>): TemplateResult {
  function chooseByKey(event: KeyboardEvent): void {
    const buttons = [...(event.currentTarget as Element).querySelectorAll<HTMLElement>("[role=tab]")];
    const current = buttons.indexOf(event.target as HTMLElement);
    const target = { ArrowRight: current + 1, ArrowLeft: current - 1, Home: 0, End: -1 }[event.key];
    if (target === undefined || event.isComposing) return;
    event.preventDefault();
    const next = buttons.at(target % buttons.length);
    next?.focus();
    next?.click();
  }
  return html`<div class="tabs" role="tablist" aria-label=${label} @keydown=${chooseByKey}>
    ${options.map(
      (tab) =>
        html`<button
          type="button"
          role="tab"
          id="${name}-tab-${tab.value}"
          aria-selected=${tab.value === value}
          tabindex=${tab.value === value ? 0 : -1}
          @click=${() => choose(tab.value)}
        >
          ${tab.label}
        </button>`,
    )}
  </div>`;
}

/** The view of one tab. It stays in the page while another is chosen, and so keeps what was typed into it. */
export function tabView<Tab extends string>(
  { name, value }: Pick<Tabs<Tab>, "name" | "value">,
  tab: Tab,
  content: unknown,
): TemplateResult {
  return html`<div role="tabpanel" id="${name}-${tab}" aria-labelledby="${name}-tab-${tab}" ?hidden=${tab !== value}>
    ${content}
  </div>`;
}
