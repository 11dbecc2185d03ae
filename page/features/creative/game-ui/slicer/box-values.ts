/*
 * Lets the user type a box as four numbers in a dialog. The same parser checks the text when it is
 * applied and reads it once the dialog has answered, so what passes the check is also what gets
 * returned.
 */
import { html } from "lit-html";
import { openDialog } from "../../../../controls/floating/dialog.ts";
import type { Rectangle } from "../raster/rectangle.ts";
import { t } from "../texts.ts";

/** Asks for the place and size of a box as four numbers; null if the user gives up or changes nothing that counts. */
export async function askForBoxValues({ x, y, width, height }: Rectangle): Promise<Rectangle | null> {
  // Fractions are rounded for display, so applying the untouched text turns an x of 10.4 into 10.
  const current = [x, y, width, height].map(Math.round).join(",");
  let typed = "";
  const dialog = openDialog({
    title: t("boxValues"),
    content: html`<label class="field">
      <span class="hint">x,y,width,height</span>
      <input class="input" name="values" autocomplete="off" spellcheck="false" autofocus value=${current} />
    </label>`,
    actions: [
      { answer: "cancel", label: t("cancel") },
      {
        answer: "apply",
        label: t("apply"),
        run(fields) {
          typed = String(fields.get("values"));
          // A blank field gets no complaint; it has no four parts and so ends as null.
          return typed.trim() === "" || readBoxValues(typed) ? undefined : t("fourNumbers");
        },
      },
    ],
  });
  dialog.form.querySelector("input")?.select();
  return (await dialog.answer) === "apply" ? readBoxValues(typed) : null;
}

export function readBoxValues(text: string): Rectangle | null {
  const parts = text.split(",").map((part) => part.trim());
  const [x, y, width, height] = parts.map(Number) as [number, number, number, number];
  // `Number("")` is 0, so without the test for empty parts "1,,3,4" would pass as a box.
  const areNumbers = parts.length === 4 && parts.every((part) => part !== "" && Number.isFinite(Number(part)));
  return areNumbers ? { x, y, width, height } : null;
}
