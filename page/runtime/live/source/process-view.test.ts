/*
 * Checks what is shown of a stream's tool calls: which call is picked, what kind of source it
 * counts as, and when its size alone is told. Calls are turned into argument pieces and fed to a
 * real store, from which the view is derived. Deriving a view also leaves marks on the tool's
 * record, so the order of calls on one store matters.
 */
import { expect, test } from "vitest";
import type { WorkProfile } from "../progress/work-profile.ts";
import { argumentStream } from "./argument-stream.fixture.ts";
import { deriveProcessVizDiagnostics, deriveProcessVizView } from "./process-view.ts";
import { ProcessVizStore } from "./tool-argument-store.ts";

type Call = [toolName: string, args: Record<string, unknown> | string];

/**
 * A call's place in the list becomes its index, which keeps the calls apart within the one stream
 * they share.
 */
function storeOf(...calls: Call[]): ProcessVizStore {
  const store = new ProcessVizStore();
  for (const [toolCallIndex, [toolName, args]] of calls.entries()) {
    for (const delta of argumentStream(toolName, args, { toolCallIndex })) store.ingest(delta);
  }
  return store;
}
const viewOf = (calls: Call[], profile: WorkProfile = "generic") =>
  deriveProcessVizView(storeOf(...calls), "stream", profile);

test.each([
  ["src/App.tsx", "code"],
  ["C:\\notes\\README.MD", "markdown"],
  ["package.json", "json"],
  ["index.html", "html"],
  ["q3-slides.html", "html-deck"],
  ["deck.d/index.html", "html"],
  ["picture.png", undefined],
  ["Makefile", undefined],
])("the file %s shows as %s", (path, sourceKind) => {
  const view = viewOf([["write_file", { path, content: "text" }]]);
  expect(view).toMatchObject(sourceKind ? { sourceKind, sourceText: "text" } : { mode: "bytes" });
});

test("the path decides as soon as it is complete", () => {
  // The path is cut inside its string, so the kind still rests on the content alone, which gives
  // "text".
  const store = storeOf(["write_file", '{"content":"text","path":"pic']);
  const kind = () => {
    const view = deriveProcessVizView(store, "stream", "generic");
    return view?.mode === "source" ? view.sourceKind : view?.mode;
  };
  expect(kind()).toBe("text");
  // Completes the path to "picture.png", a name that isn't shown as source.
  for (const delta of argumentStream("write_file", 'ture.png"}')) store.ingest(delta);
  expect(kind()).toBe("bytes");
});

test("a file that was begun as a presentation stays one when the turn's work changes its name", () => {
  const store = storeOf(["write_file", '{"content":"<section>']);
  const view = (profile: WorkProfile) => deriveProcessVizView(store, "stream", profile);
  // This view has to come first: it records the deck on the tool, and the later generic views
  // build on that.
  expect(view("deck")).toMatchObject({ sourceKind: "html-deck" });
  expect(view("generic")).toMatchObject({ sourceKind: "html-deck" });
  for (const delta of argumentStream("write_file", '","path":"index.html"}')) store.ingest(delta);
  expect(view("generic")).toMatchObject({ sourceKind: "html-deck" });
});

test("what a user is to review is never shown", () => {
  // By its path the letter would show as markdown, but the tool's name is tested before the path.
  for (const tool of ["content_review", "respond_to_content_review"]) {
    expect(viewOf([[tool, { path: "letter.md", content: "Dear" }]])?.mode).toBe("bytes");
  }
});

test("a smaller file comes before a large command, whose size shows alone", () => {
  const command: Call = ["run_command", { command: "x".repeat(500) }];
  expect(viewOf([command, ["write_file", { path: "a.ts", content: "a" }]])).toMatchObject({ sourceText: "a" });
  // The 500 characters and the 14 around them, {"command":""}, make 514.
  expect(viewOf([command])).toEqual({ mode: "bytes", bytes: 514 });
  // The path is complete but no content has begun, so there is nothing to show yet, not even a
  // size.
  expect(viewOf([["write_file", '{"path":"a.ts"']])).toBeNull();
  expect(viewOf([])).toBeNull();
});

test("a scene's source is code whatever its path", () => {
  const view = viewOf([["render_video", { path: "out.mp4", compositionSource: "scene()" }]]);
  expect(view).toMatchObject({ sourceKind: "code", sourceText: "scene()" });
});

test("the log tells which call is shown and why", () => {
  // The command has 113 characters and the file 28, so the largest call and the selected one
  // differ. Commands don't count as source tools, which leaves one.
  const store = storeOf(["run_command", { command: "x".repeat(99) }], ["write_file", '{"path":"a.ts","content":"ab']);
  expect(deriveProcessVizDiagnostics(store, "stream")).toMatchObject({
    toolName: "run_command",
    selectedToolName: "write_file",
    pathValue: "a.ts",
    contentDone: false,
    contentChars: 2,
    sourceToolCount: 1,
  });
});
