/*
 * Shows a running time in a lit-html template and renews it every second. Rendering keeps the
 * start and sets up one interval, however often it is repeated; disconnecting stops the interval,
 * and reconnecting renders again from the kept values.
 */
import { AsyncDirective, type DirectiveResult, directive } from "lit-html/async-directive.js";

class Elapsed extends AsyncDirective {
  #since = 0;
  #minuteDigits = 1;
  #timer: ReturnType<typeof setInterval> | undefined;

  override render(since: number, minuteDigits = 1): string {
    this.#since = since;
    this.#minuteDigits = minuteDigits;
    this.#timer ??= setInterval(() => this.setValue(this.#text()), 1000);
    return this.#text();
  }

  override disconnected(): void {
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  override reconnected(): void {
    this.setValue(this.render(this.#since, this.#minuteDigits));
  }

  /**
   * A start in the future gives "0:00". 67 seconds give "1:07", or "01:07" with two minute digits;
   * minutes go on past 59.
   */
  #text(): string {
    const seconds = Math.max(0, Math.floor((Date.now() - this.#since) / 1000));
    const minutes = String(Math.floor(seconds / 60)).padStart(this.#minuteDigits, "0");
    return `${minutes}:${String(seconds % 60).padStart(2, "0")}`;
  }
}

/** The time since `since`, in milliseconds of the clock, as "1:07". It counts on by itself while it is shown. */
export const elapsed = directive(Elapsed) as (since: number, minuteDigits?: number) => DirectiveResult;
