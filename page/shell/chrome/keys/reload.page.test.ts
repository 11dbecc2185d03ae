import { expect, test, vi } from "vitest";
import { keepDraftOverReload, reloadWorkbenchPreservingComposerDraft } from "./reload.ts";

test("what stands in the composer survives a reload once", () => {
  let text = "half a thought";
  const composer = {
    getComposerText: () => text,
    setComposerText(next: string) {
      text = next;
    },
  };
  keepDraftOverReload(composer);
  const reload = vi.fn();
  reloadWorkbenchPreservingComposerDraft(reload);
  expect(reload).toHaveBeenCalledOnce();
  for (const expected of ["half a thought", ""]) {
    text = "";
    keepDraftOverReload(composer);
    expect(text).toBe(expected);
  }
});
