import type { NumberedSource, SourceChanges } from "./editor/source-records.ts";

interface Edit {
  kind: keyof SourceChanges;
  index: number;
  /** Undefined for what the source says. */
  from: string | undefined;
  to: string | undefined;
  time: number;
}

export type PageEdit = Pick<Edit, "kind" | "index">;

/** Letters that follow each other faster are taken back together. */
const pauseBetweenSteps = 1_000;

/** What the user has changed on a page, in one order for texts and pictures. It outlives the page in the preview. */
export class PageEdits {
  readonly changes: SourceChanges = { texts: new Map(), pictures: new Map() };
  private readonly source: Pick<NumberedSource, "texts">;
  private readonly done: Edit[] = [];
  private undone: Edit[] = [];
  private saved: Edit | undefined;

  constructor(source: Pick<NumberedSource, "texts">) {
    this.source = source;
  }

  /** Tells whether something was changed since. */
  get last(): Edit | undefined {
    return this.done.at(-1);
  }

  get isUnsaved(): boolean {
    return this.last !== this.saved;
  }

  noteSaved(last: Edit | undefined): void {
    this.saved = last;
  }

  add(kind: Edit["kind"], index: number, value: string): void {
    const { last } = this;
    const time = performance.now();
    const continues =
      kind === "texts" && last?.kind === kind && last.index === index && time - last.time < pauseBetweenSteps;
    const from = continues ? last.from : this.changes[kind].get(index);
    const to = kind === "texts" && value === this.source.texts[index]?.text ? undefined : value;
    if (continues) this.done.pop();
    if (from !== to) this.done.push({ kind, index, from, to, time });
    this.undone = [];
    this.change(kind, index, to);
  }

  /** Returns what has changed, if there was something to take back. */
  undo(): PageEdit | undefined {
    const edit = this.done.pop();
    if (!edit) return;
    this.undone.push(edit);
    this.change(edit.kind, edit.index, edit.from);
    return edit;
  }

  redo(): PageEdit | undefined {
    const edit = this.undone.pop();
    if (!edit) return;
    this.done.push(edit);
    this.change(edit.kind, edit.index, edit.to);
    return edit;
  }

  private change(kind: Edit["kind"], index: number, value: string | undefined): void {
    if (value === undefined) this.changes[kind].delete(index);
    else this.changes[kind].set(index, value);
  }
}
