import { expect, onTestFinished, test } from "vitest";
import { page as screen, userEvent } from "vitest/browser";
import type { DocumentationPageKey, DocumentationPageResult } from "../../../shared/window/documentation-pages.ts";
import { setLanguage } from "../../texts/texts.ts";
import { createDocumentationPanel } from "./documentation-panel.ts";

const answer = (page: DocumentationPageKey, status: "ready" | "unavailable"): DocumentationPageResult => ({
  page,
  status,
  url: "",
  title: "",
  html: null,
});

test("the answer for a page that was left is dropped, and Escape leads back to the opener", async () => {
  document.body.innerHTML = "<button>help</button>";
  const opener = document.querySelector("button")!;
  // Held open by hand, so that the answer for the first page arrives after the second page was
  // requested.
  const slow = Promise.withResolvers<DocumentationPageResult>();
  const panel = createDocumentationPanel(async (page) => (page === "faq" ? slow.promise : answer(page, "unavailable")));
  panel.open("faq", opener);
  panel.open("changelog");
  slow.resolve(answer("faq", "ready"));
  // The retry button, found by its Chinese label, belongs to the second page's failure. Had the
  // late "ready" answer counted, a frame would have been added.
  await expect.element(screen.getByRole("button", { name: "重试" })).toBeVisible();
  expect(document.querySelector("iframe")).toBeNull();

  await userEvent.keyboard("{Escape}");
  expect(document.activeElement).toBe(opener);
});

test("the page comes anew in a language that is chosen while it is shown", () => {
  const requested: string[] = [];
  const panel = createDocumentationPanel(async (page) => {
    requested.push(page);
    return answer(page, "unavailable");
  });
  panel.open("skills");
  // A draw in an unchanged language must not load again; only the one after `setLanguage` may add
  // the second request.
  panel.render();
  setLanguage("en-US");
  // The language is shared beyond this test, so it is set back even if an expectation fails.
  onTestFinished(() => setLanguage("zh-CN"));
  panel.render();
  expect(requested).toEqual(["skills", "skills"]);
  panel.close();
});
