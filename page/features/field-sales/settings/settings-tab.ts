/*
 * Draws the form for starting points and map keys, and carries its values between the stored
 * configuration and a draft that the inputs edit. Loading fills config and draft, then puts the
 * keys in use into config alone; saving builds a request from the draft and takes the answer as
 * the new config. Status changes call fieldSales.draw(), which has to lead back to render() for
 * them to be seen. A text snapshot of the draft and origins shows whether there are unsaved
 * changes that a reload must not drop.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { FieldSalesConfigSave, FieldSalesOrigin } from "../../../../shared/field-sales/records.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import type { FieldSales } from "../field-sales.ts";
import { type AmapKeySource, hasKeys, type MapConfig, resolveAmapRuntimeConfig } from "../map/map-keys.ts";
import {
  formatOriginStatus,
  locateFieldSalesOrigin,
  type OriginId,
  originIds,
  withAddresses,
} from "./starting-points.ts";
import { t } from "./texts.ts";

const sections = ["origins", "service"] as const;

/**
 * Before the first read the source is undefined, so the button isn't offered then either.
 */
const shouldOfferAmapKeyClear = (source: AmapKeySource | undefined) => source === "user";

const buildAmapKeyClearRequest = ({ origins, defaultOriginId }: MapConfig): FieldSalesConfigSave => ({
  ...{ amapJsApiKey: "", amapSecurityCode: "" },
  ...{ origins, defaultOriginId },
});

/** The places at which routes start, and the user's own keys for the map. */
export class SettingsTab {
  readonly dom = Object.assign(document.createElement("div"), { className: "field-settings" });
  readonly fieldSales: FieldSales;
  /** As stored, with the keys in use, and with origins that were located but not yet saved. */
  config: MapConfig | null = null;
  /**
   * key and code stay empty unless the stored keys are the user's own. Otherwise a save would
   * store built-in keys as if the user had entered them.
   */
  draft = { key: "", code: "", addresses: { company: "", home: "" }, defaultOriginId: null as string | null };
  /**
   * One lookup runs at a time: while this is set, the locate buttons of all rows are disabled.
   */
  locating: OriginId | null = null;
  /** What the user can change, as it was last read or saved. */
  #known = "";
  #originStatus: Partial<Record<OriginId, string>> = {};
  #status = "";
  #hasFailed = false;
  #busy: "save" | "clear" | null = null;
  #section: (typeof sections)[number] = "origins";

  constructor(fieldSales: FieldSales) {
    this.fieldSales = fieldSales;
  }

  /**
   * Compared as text, so an address that is typed and then taken back counts as unchanged. The
   * origins are included because a located place changes config, not the draft.
   */
  #changeable(): string {
    return JSON.stringify([this.draft, this.config?.origins]);
  }

  /** Leaves alone what the user has changed and not saved, also while another tab was shown. */
  async loadFieldSalesSettings(): Promise<void> {
    this.#say("");
    // While config is null there is nothing to protect, so a load after a failed first read tries
    // again.
    if (this.config && this.#changeable() !== this.#known) return;
    try {
      const { api } = this.fieldSales;
      const stored = await api.fsGetConfig();
      const isOwn = stored.amapKeySource === "user";
      const addressOf = (id: OriginId) => stored.origins.find((origin) => origin.id === id)?.address ?? "";
      this.config = stored;
      this.draft = {
        key: isOwn ? stored.amapJsApiKey : "",
        code: isOwn ? stored.amapSecurityCode : "",
        addresses: { company: addressOf("company"), home: addressOf("home") },
        defaultOriginId: stored.defaultOriginId,
      };
      // Must follow both assignments above and come before the wait for the keys, so that text
      // typed during the wait differs from it.
      this.#known = this.#changeable();
      this.#originStatus = {};
      this.fieldSales.draw();
      // The relay may take seconds to lend its keys, and the user types meanwhile.
      const { config } = await resolveAmapRuntimeConfig(api, stored);
      // A save, another load or a newly located place puts a different object into config during
      // the wait. The late answer is then dropped instead of undoing it.
      if (this.config === stored) this.config = config;
      this.fieldSales.draw();
    } catch (error) {
      this.#fail(t("readFailed", { reason: errorReason(error) }));
    }
  }

  /**
   * Typed addresses are merged into the known origins, so places located since the last save are
   * sent along.
   */
  async saveFieldSalesSettings(): Promise<void> {
    const { draft } = this;
    await this.#store("save", {
      amapJsApiKey: draft.key.trim(),
      amapSecurityCode: draft.code.trim(),
      origins: withAddresses(this.config?.origins ?? [], draft.addresses),
      defaultOriginId: draft.defaultOriginId,
    });
  }

  /**
   * Reads the configuration again after clearing, because the answer to the save holds no built-in
   * keys. #store has just renewed the snapshot, so the load isn't taken for one that would drop
   * changes, and it empties the key fields.
   */
  async #clearFieldSalesAmapKey(): Promise<void> {
    if (!this.config || !(await this.#store("clear", buildAmapKeyClearRequest(this.config)))) return;
    await this.loadFieldSalesSettings();
    // The load resets the status and reports its own failure, which this message must not cover.
    if (!this.#hasFailed) this.#say(t("keyCleared"));
  }

  /**
   * Shared by saving and clearing. A failure is shown and returned as false rather than thrown, so
   * the callers need no catch of their own.
   */
  async #store(work: "save" | "clear", request: FieldSalesConfigSave): Promise<boolean> {
    // Set before #say, whose draw then already shows the buttons as busy and disabled.
    this.#busy = work;
    this.#say("");
    try {
      const saved = await this.fieldSales.api.fsSaveConfig(request);
      // From here config holds only the user's own keys, so the source is either "user" or "none".
      // If there are none, locating asks for the built-in ones again.
      this.config = { ...saved, amapKeySource: hasKeys(saved) ? "user" : "none" };
      this.#known = this.#changeable();
      this.#say(t("saved"));
      return true;
    } catch (error) {
      this.#fail(t(work === "save" ? "saveFailed" : "clearFailed", { reason: errorReason(error) }));
      return false;
    } finally {
      // The draws in #say and #fail ran while the work still counted as busy, so one more is
      // needed to enable the buttons.
      this.#busy = null;
      this.fieldSales.draw();
    }
  }

  /**
   * Makes a new object instead of changing the old one, which lets a load that still waits for
   * keys notice it. It doesn't draw; the status that the caller sets next does.
   */
  keepOrigins(origins: FieldSalesOrigin[]): void {
    if (this.config) this.config = { ...this.config, origins };
  }

  /**
   * This status hides the one derived from the stored origin until the next load that reads the
   * configuration.
   */
  sayOfOrigin(id: OriginId, status: string): void {
    this.#originStatus[id] = status;
    this.fieldSales.draw();
  }

  #say(status: string): void {
    this.#status = status;
    // Each neutral message ends the failed look, so #say("") also serves as a reset.
    this.#hasFailed = false;
    this.fieldSales.draw();
  }

  #fail(status: string): void {
    this.#status = status;
    this.#hasFailed = true;
    this.fieldSales.draw();
  }

  render(): void {
    const submit = (event: Event) => {
      // Without this the browser would submit the form itself and leave the page. Enter in a field
      // comes through here too, and does nothing while Save is disabled.
      event.preventDefault();
      void this.saveFieldSalesSettings();
    };
    render(
      html`<nav aria-label=${t("sections")}>
          ${sections.map(
            (section) =>
              html`<button type="button" class="list-row" aria-current=${section === this.#section ? "true" : nothing} @click=${() => this.#scrollTo(section)}>
                ${t(section)}
              </button>`,
          )}
        </nav>
        <form @submit=${submit}>
          ${this.#origins()} ${this.#service()}
          <footer>
            <button class="button primary" aria-busy=${this.#busy === "save"} ?disabled=${this.#busy !== null || !this.config}>${t("save")}</button>
            <p class="field-note" role="status" ?data-failed=${this.#hasFailed}>${this.#status}</p>
          </footer>
        </form>`,
      this.dom,
    );
  }

  /**
   * Both sections are on the page all the time, so this only scrolls. The marked button follows
   * clicks, not scrolling by hand.
   */
  #scrollTo(section: (typeof sections)[number]): void {
    this.#section = section;
    this.fieldSales.draw();
    this.dom.querySelector(`[data-section=${section}]`)?.scrollIntoView({ behavior: "smooth", block: "start" });
  }

  #origins(): TemplateResult {
    return html`<section data-section="origins">
      <h3>${t("origins")}</h3>
      <p class="field-note">${t("originsHint")}</p>
      ${originIds.map((id) => this.#originRow(id))}
      <label class="field-default">${this.#defaultRadio(null)} ${t("noDefault")}</label>
    </section>`;
  }

  #originRow(id: OriginId): TemplateResult {
    const name = t(id);
    const stored = this.config?.origins.find((origin) => origin.id === id);
    // Typing doesn't draw: the input already shows the text, and the draft holds it for the next
    // render.
    const type = (event: Event) => {
      this.draft.addresses[id] = (event.target as HTMLInputElement).value;
    };
    // live compares with what the input really shows. Since typing doesn't render, lit-html's last
    // value can be older than the text on screen, and a reset to that older value would otherwise
    // be skipped.
    return html`<div class="field-origin">
      <label for="field-origin-${id}">${name}</label>
      <input id="field-origin-${id}" class="input" autocomplete="off" aria-label=${t("addressOf", { name })} placeholder=${t("addressHint")} .value=${live(this.draft.addresses[id])} @input=${type} />
      <button type="button" class="button" aria-label=${t("locateOf", { name })} aria-busy=${this.locating === id} ?disabled=${this.locating !== null} @click=${() => void locateFieldSalesOrigin(this, id)}>
        ${t("locate")}
      </button>
      <label class="field-default">${this.#defaultRadio(id)} ${t("defaultOrigin")}</label>
      <p class="field-note" role="status">${this.#originStatus[id] ?? formatOriginStatus(stored)}</p>
    </div>`;
  }

  /**
   * null is the choice of no default. The shared name makes one group of all the radios, so the
   * browser unchecks the others by itself, and live keeps lit-html in step with that.
   */
  #defaultRadio(id: OriginId | null): TemplateResult {
    const choose = () => {
      this.draft.defaultOriginId = id;
    };
    return html`<input type="radio" name="field-default-origin" .checked=${live(this.draft.defaultOriginId === id)} @change=${choose} />`;
  }

  #service(): TemplateResult {
    const source = this.config?.amapKeySource;
    const isBuiltIn = source === "official" || source === "relay";
    const field = (name: "key" | "code") =>
      html`<label class="field">
        <span class="label">${t(name)}</span>
        <input class="input" type="password" autocomplete="off" spellcheck="false" .value=${live(this.draft[name])}
          @input=${(event: Event) => {
            this.draft[name] = (event.target as HTMLInputElement).value;
          }} />
      </label>`;
    // The clear button needs type="button"; inside the form it would otherwise submit and save the
    // draft.
    return html`<section data-section="service">
      <h3>${t("service")}</h3>
      <p class="field-note">${t(isBuiltIn ? "lent" : "serviceHint")}</p>
      ${field("key")} ${field("code")}
      ${
        shouldOfferAmapKeyClear(source)
          ? html`<div class="field-clear">
              <button type="button" class="button" aria-busy=${this.#busy === "clear"} ?disabled=${this.#busy !== null} @click=${() => void this.#clearFieldSalesAmapKey()}>
                ${t("clearKey")}
              </button>
              <p class="field-note">${t("clearHint")}</p>
            </div>`
          : nothing
      }
    </section>`;
  }
}
