/*
 * Pins down the file format and the checks around it: what is written must read back equal, and
 * what breaks a rule must be refused with the right key. Most cases start from `sampleItem` and
 * change one thing, so a failure points at that change. Files are altered through the front matter
 * helpers, which lets a test produce text that the writer itself would refuse.
 */
import { expect, test } from "vitest";
import { readFrontMatter, writeFrontMatter } from "../../../core/front-matter.ts";
import { sampleItem } from "../agenda.fixture.ts";
import { assertAgendaCalendarMutationContract, assertAgendaPushAcknowledgementContract } from "./contracts.ts";
import { isAgendaItemId } from "./item-id.ts";
import { applyAgendaPatch } from "./patch.ts";
import { parseAgendaMarkdownDocument } from "./read-item.ts";
import { serializeAgendaMarkdown } from "./write-item.ts";

const path = "C:\\vault\\60_Agenda\\Tasks\\one.md";
const nine = "2026-03-05T09:00:00+08:00";

// Titles that would break if they were written bare: quotes with a colon and a hash, the word for
// null, a line that looks like the closing fence, and a line separator beside an emoji and a
// backslash.
test.for(['a: "b" # c', "null", "两\n---\n行", "\u2028😀\\"])(
  "an item titled %j reads back the same, also through any YAML reader",
  (title) => {
    // The item has to agree with what the reader derives. `BYHOUR` makes the rule read-only,
    // `+08:00` is the offset that the zone demands of an excluded start, and the body ends in the
    // newline that the writer would otherwise add.
    const item = sampleItem({
      title,
      body: "---\nnotes\n",
      tags: [title],
      scheduledStart: nine,
      reminder: { offsetMinutes: 0, channel: "in_app_windows", remoteManaged: false },
      recurrence: { rrule: "FREQ=DAILY;BYHOUR=9", timezone: "Asia/Shanghai", excludedStarts: [nine], readOnly: true },
    });
    const text = serializeAgendaMarkdown(item);
    expect(parseAgendaMarkdownDocument(path, text).item).toEqual(item);
    expect(parseAgendaMarkdownDocument(path, writeFrontMatter(readFrontMatter(text))).item).toEqual(item);
  },
);

test("unknown keys stay, ahead of ours", () => {
  const text = serializeAgendaMarkdown(sampleItem(), { owner: { name: "林晓" } });
  // The nested value doesn't fit the one-line JSON layout, so this text is read by way of YAML.
  expect(text).toMatch(/^---\nowner:\n {2}name: 林晓\nid: /);
  expect(parseAgendaMarkdownDocument(path, text).preserved).toEqual({ owner: { name: "林晓" } });
});

// Each row lays keys over a valid file and names the problem expected. A changed id or type no
// longer matches `Tasks/one.md`, hence "place".
test.for([
  [{ id: "other" }, "place"],
  [{ agenda_type: "field_visit" }, "place"],
  [{ title: undefined }, "title"],
  [{ timezone: "Mars/Base" }, "timezone"],
  [{ due_at: "2026-02-30T09:00:00Z" }, "due_at"],
  [{ scheduled_end: nine }, "scheduled_end"],
  [{ completed_at: nine }, "completed_at"],
  [{ source: "feishu_task", source_account_id: "ou" }, "source_item_id"],
  [{ base_revision: "abc" }, "source"],
  [
    { pending_remote_source: "feishu_task", pending_remote_account_id: "ou", pending_remote_container_id: "list" },
    "pending_remote_source",
  ],
  [{ field_site_id: "site" }, "field_account_id"],
  [{ rrule: "FREQ=DAILY", recurrence_exdates: ["2026-03-05T09:00:00+09:00"] }, "recurrence_exdates"],
  [{ recurrence_parent_id: "series" }, "recurrence_original_start"],
  [{ reminder_offset_minutes: "15" }, "reminder_offset_minutes"],
] as const)("refuses a file with %j", ([changes, problem]) => {
  const { data, body } = readFrontMatter(serializeAgendaMarkdown(sampleItem()));
  const text = writeFrontMatter({ data: { ...data, ...changes }, body });
  expect(() => parseAgendaMarkdownDocument(path, text)).toThrow(expect.objectContaining({ problem }));
});

test("an id is a safe file name", () => {
  // `Lpt3` shows that case doesn't matter, and 101 letters are one too many.
  expect(["CON", "Lpt3", "a.b", " a", "a".repeat(101), "a\nb", "a/b", ""].filter(isAgendaItemId)).toEqual([]);
  expect(["com0", "con1", "周报"].every(isAgendaItemId)).toBe(true);
});

// The lone `scheduledEnd` passes the patch's own checks and fails once it is merged with the item.
test.for([
  { id: "x" },
  { title: " " },
  { scheduledEnd: nine },
  { dueAt: "2026-03-05T09:00:00" },
  { fieldContext: { accountId: "a" } },
])("refuses the patch %j", (patch) => {
  expect(() => applyAgendaPatch(sampleItem(), patch, nine, "r2")).toThrow("agenda.invalidPatch AGENDA_INVALID_INPUT");
});

test("a member that may be null must still be present", () => {
  const result = { mutationId: "m", status: "failed", remoteRevision: null, error: null };
  expect(() => assertAgendaPushAcknowledgementContract({ expectedLocalRevision: "r", result })).toThrow();
  assertAgendaPushAcknowledgementContract({ expectedLocalRevision: "r", result: { ...result, remoteItemId: null } });

  const event = {
    mutationId: "m",
    accountId: "a",
    calendarId: "c",
    ownership: "corvanta",
    eventId: "e",
    expectedRemoteRevision: "r",
  };
  assertAgendaCalendarMutationContract({ ...event, kind: "delete" });
  // With the same members the delete passes, so what is refused here is their being too few for an
  // update.
  expect(() => assertAgendaCalendarMutationContract({ ...event, kind: "update" })).toThrow(
    "agenda.invalidCalendarMutation",
  );
});
