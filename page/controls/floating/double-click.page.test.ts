/*
 * Plays presses against the guard that `holdSecondClicks` puts on the window and checks which of
 * them still reach a handler. Real double clicks and held keys go through `userEvent`; where
 * counts or time stamps must be exact, hand-made events are dispatched instead, and a `false` from
 * `dispatchEvent` means that the guard has refused the press. Calling `holdSecondClicks` again
 * adds no second listener, but the guard keeps its state in its module, so the last press and the
 * last key time outlive the test that made them.
 */
import { html, render } from "lit-html";
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { askInDialog } from "./dialog.ts";
import { clickCount, holdSecondClicks } from "./double-click.ts";

afterEach(() => document.body.replaceChildren());

/** Shows one thing at a place, in the place of what was there. */
function show(tag: string, textContent: string, onclick: () => void): HTMLElement {
  // The fixed corner puts whatever is shown next under a pointer that hasn't moved, so the second
  // click of a double click lands on the newcomer.
  const shown = Object.assign(document.createElement(tag), { textContent, onclick });
  shown.style.cssText = "position: fixed; inset: 0 auto auto 0; width: 200px; height: 40px";
  document.body.replaceChildren(shown);
  return shown;
}

test("the second click of a double click passes over what has taken the place of the pressed control", async () => {
  holdSecondClicks();
  const order = vi.fn();
  // The new button wasn't there at the first press, but its name differs from "Next", so both the
  // second mousedown and the second click are refused.
  await userEvent.dblClick(show("button", "Next", () => show("button", "Make the video", order)));
  expect([document.body.textContent, order.mock.calls]).toEqual(["Make the video", []]);
  await userEvent.click(document.querySelector("button")!);
  expect(order).toHaveBeenCalledOnce();

  const toggle = show("button", "Start editing", () => {
    toggle.textContent = toggle.textContent === "Start editing" ? "Stop editing" : "Start editing";
  });
  // It is the same element, so the second mousedown passes. The click is refused because the name
  // has changed since the press; had it counted, the text would be "Start editing" again.
  await userEvent.dblClick(toggle);
  expect(toggle.textContent).toBe("Stop editing");

  // A paragraph is no control, so the second mousedown is refused as well, which keeps the browser
  // from selecting a word. The one call of `order` is the earlier single click.
  await userEvent.dblClick(show("button", "Open", () => show("p", "The library", order)));
  expect([getSelection()?.toString(), order.mock.calls.length]).toEqual(["", 1]);
});

test("each click counts for a control that is drawn anew, and a double click still selects a word", async () => {
  holdSecondClicks();
  let month = 1;
  function draw(): HTMLElement {
    return show("button", `Month ${month}`, () => {
      month++;
      draw();
    });
  }
  // Digits are dropped before names are compared, so "Month 1" and "Month 2" are the same control
  // drawn anew. Both clicks count, and 1 becomes 3.
  await userEvent.dblClick(draw());
  expect(month).toBe(3);

  // A first press on plain text leaves `pressed` undefined, and then the second mousedown goes
  // through to the browser, which selects the word.
  await userEvent.dblClick(show("p", "Word", () => {}));
  expect(getSelection()?.toString()).toBe("Word");
});

test("a double click adds one thing: neither the next row's, which has moved up, nor another of a button's own", async () => {
  holdSecondClicks();
  const list = document.body.appendChild(document.createElement("ul"));
  const added: string[] = [];
  for (const name of ["Add shop 1", "Add shop 2", "Add shop 3"]) {
    const row = list.appendChild(Object.assign(document.createElement("button"), { textContent: name }));
    row.onclick = () => {
      row.remove();
      added.push(name);
    };
    // Stacked as blocks, the second button moves up under the pointer when the first is removed.
    // Without digits their names are equal and no `li` surrounds them, so what tells them apart is
    // that the second was already there at the first press.
    row.style.display = "block";
  }
  await userEvent.dblClick(list.querySelector("button")!);
  expect(added).toEqual(["Add shop 1"]);

  const task = show("button", "Add a task", () => added.push("task"));
  task.dataset.once = "";
  await userEvent.dblClick(task);
  // The double click adds one task, as the second click of a series is refused on `data-once`;
  // this separate click adds the other.
  await userEvent.click(task);
  expect(added.slice(1)).toEqual(["task", "task"]);
});

test("a third click on a button that adds something counts", async () => {
  holdSecondClicks();
  const add = vi.fn();
  const button = show("button", "Add a task", add);
  button.dataset.once = "";
  // Just the click numbered 2 is refused, so the first and the third add something.
  await userEvent.tripleClick(button);
  expect(add).toHaveBeenCalledTimes(2);
});

test("a double click removes one row, also where the next one takes over its button", async () => {
  holdSecondClicks();
  let runs = ["1", "2", "3"];
  const list = document.body.appendChild(document.createElement("ul"));
  // Without keys, lit reuses the elements by position: once run 1 is gone, the first button is the
  // same element with the same name, but now removes run 2. The list's fall from three children to
  // two is what gives the second click away.
  const draw = () =>
    render(
      runs.map((run) => html`<li>${run} <button @click=${() => remove(run)}>Keep</button></li>`),
      list,
    );
  function remove(run: string): void {
    runs = runs.filter((one) => one !== run);
    draw();
  }
  draw();
  await userEvent.dblClick(list.querySelector("button")!);
  expect(runs).toEqual(["2", "3"]);
});

test("a fourth quick click belongs to the first three, which the browser no longer counts; one elsewhere doesn't", () => {
  holdSecondClicks();
  const counts: number[] = [];
  // The body is no control, so a later press in the series can't start the count afresh, and
  // `clickCount` shows the whole series.
  const click = (detail: number, clientX: number) => {
    for (const type of ["mousedown", "click"]) {
      document.body.dispatchEvent(new MouseEvent(type, { detail, clientX, bubbles: true }));
    }
  };
  document.body.addEventListener("click", (event) => counts.push(clickCount(event)));
  // The detail falls back to 1 after 3, yet the count goes on to 4 and 5. The click 50 pixels away
  // starts at 1, and the scripted one counts 0.
  for (const detail of [1, 2, 3, 1, 2]) click(detail, 10);
  click(1, 60);
  document.body.click();
  expect(counts).toEqual([1, 2, 3, 4, 5, 1, 0]);
});

test("whoever goes on clicking or pressing Enter soon reaches what has come", () => {
  holdSecondClicks();
  const stop = vi.fn();
  const button = show("button", "Send", () => {
    if (button.textContent === "Stop") stop();
    button.textContent = "Stop";
  });
  // An own property hides the read-only time stamp of the event, so the waits are exact and take
  // no real time.
  const at = (event: Event, timeStamp: number) => Object.defineProperty(event, "timeStamp", { value: timeStamp });
  const options = { bubbles: true, cancelable: true };
  const reached: number[] = [];
  for (const [index, detail] of [1, 2, 3, 1, 2].entries()) {
    for (const type of ["mousedown", "click"]) {
      button.dispatchEvent(at(new MouseEvent(type, { ...options, detail }), 9000 + index * 200));
    }
    reached.push(stop.mock.calls.length);
  }
  // "Stop" is first met at 9200. The press at 9400 has seen it for 200 ms and is refused; the one
  // at 9600 reaches 400 ms and counts as a first one, and the one at 9800 as its double click on
  // an unchanged button.
  expect(reached).toEqual([0, 0, 0, 1, 2]);

  const next = document.body.appendChild(document.createElement("button"));
  const press = (target: Element, time: number) =>
    target.dispatchEvent(at(new KeyboardEvent("keydown", { ...options, key: "Enter" }), time));
  // The presses on `next` are 200 ms apart, so none counts as unhurried. The last gets through
  // because `next` has been met since 20,200, which is 400 ms.
  expect([press(button, 20_000), ...[200, 400, 600].map((later) => press(next, 20_000 + later))]).toEqual([
    true,
    false,
    false,
    true,
  ]);
});

function openingButton(): { opener: HTMLElement; answered: () => string[] } {
  const answers: string[] = [];
  const opener = show("button", "Pay", () => {
    const actions = [
      { answer: "cancel", label: "Cancel" },
      { answer: "pay", label: "Pay" },
    ];
    void askInDialog({ title: "Pay?", actions }).then((answer) => answers.push(answer ?? "none"));
  });
  opener.focus();
  // Hands out the live array, so a poll sees answers that come later.
  return { opener, answered: () => answers };
}

test("a held Enter opens one dialog and doesn't answer it; the next press does", async () => {
  const { answered } = openingButton();
  // Holds Enter for nine keydowns. The first opens the dialog; the others meet a target that isn't
  // the pressed one.
  await userEvent.keyboard("{Enter>9/}");
  expect([document.querySelectorAll("dialog[open]").length, answered()]).toEqual([1, []]);
  // Whoever presses another key in between means the second.
  await userEvent.keyboard("{Shift}{Enter}");
  await expect.poll(answered).toEqual(["pay"]);
});

test("a held key goes on writing in a field", async () => {
  holdSecondClicks();
  const field = document.body.appendChild(document.createElement("textarea"));
  field.focus();
  // A field isn't among the controls, so repeats pass as long as they meet the element of the
  // first press.
  await userEvent.keyboard("{Enter>3/}a{ >3/}");
  expect(field.value).toBe("\n\n\na   ");
});

test.for(["Enter", " "])("a second quick press of %j stays with the control of the first", (key) => {
  holdSecondClicks();
  const press = (control: Element, options = {}) =>
    control.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...options }));
  const button = (textContent: string) =>
    document.body.appendChild(Object.assign(document.createElement("button"), { textContent }));
  const first = button("Next month");
  const second = button("Delete");
  expect([press(first), press(first), press(second), press(second)]).toEqual([true, true, false, false]);
  // Input ends the key series, so the next press counts as a first one. Its repeat is refused, as
  // a held key presses a button once.
  second.dispatchEvent(new InputEvent("input", { bubbles: true }));
  expect([press(second), press(second, { repeat: true })]).toEqual([true, false]);
  // The new name no longer matches the one noted at the press, so even the same button refuses a
  // quick press.
  second.textContent = "Delete all";
  expect(press(second)).toBe(false);
});
