/*
 * Checks the site selector in a real browser, by keyboard and by mouse. Each test gets a fresh
 * page and selector, and the sites passed to onChange are gathered in a list, so that a choice
 * which changes nothing can be told from one that does.
 */
import { beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { mountVelmoraSiteSelector, type SiteSelector } from "./site-selector.ts";

let selector: SiteSelector;
let changes: string[];

// Uses find, which is declared further down; that works because this runs only after the module
// has been read.
beforeEach(() => {
  document.body.innerHTML = "<p>before</p><button id='link'></button><p>after</p>";
  changes = [];
  selector = mountVelmoraSiteSelector({ anchor: find("#link"), onChange: (id) => changes.push(id) });
});

const find = (selectors: string) => document.querySelector(selectors) as HTMLElement;
/**
 * The id is made from the link's own, "link" plus "-sites".
 */
const isOpen = () => !find("#link-sites").hidden;
const focused = () => (document.activeElement as HTMLElement).dataset;

test("the keys of a radio group choose the site", async () => {
  await userEvent.click(find("[data-velmora-site-help]"));
  find("[data-velmora-site=production]").focus();
  // From production, End chooses test and the second End changes nothing. ArrowRight then goes to
  // production, ArrowLeft to test and Home to production: five keys, four changes.
  for (const key of ["End", "End", "ArrowRight", "ArrowLeft", "Home"]) {
    await userEvent.keyboard(`{${key}}`);
    // The focus has to follow the choice with each key.
    expect(focused().velmoraSite).toBe(selector.value());
  }
  expect(changes).toEqual(["test", "production", "test", "production"]);
});

test("the test site stays in sight", async () => {
  selector.setValue("test");
  expect(isOpen()).toBe(true);
  find("[data-velmora-site=test]").focus();
  // Escape moves the focus to the help button even though the choice stays open.
  await userEvent.keyboard("{Escape}");
  expect(isOpen()).toBe(true);
  expect(focused()).toHaveProperty("velmoraSiteHelp");

  // Choosing production doesn't close the choice by itself; it only lets Escape do so.
  await userEvent.click(find("[data-velmora-site=production]"));
  await userEvent.keyboard("{Escape}");
  expect(isOpen()).toBe(false);
});

test("a disabled selector keeps its site, and a removed one leaves the link as it was", () => {
  selector.setDisabled(true);
  find("[data-velmora-site=test]").click();
  expect(selector.value()).toBe("production");
  selector.dispose();
  // Also shows that the data attribute which drawing puts on the link is gone.
  expect(document.body.innerHTML).toBe('<p>before</p><button id="link"></button><p>after</p>');
});
