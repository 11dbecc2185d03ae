// Calendar, meetings and to-dos.
import { periodOrNone, read, write } from "./operation-spec.ts";
import {
  flag,
  id,
  listOf,
  number,
  oneOf,
  oneOrMore,
  people,
  record,
  records,
  refined,
  text,
  time,
  timezone,
  upTo,
} from "./value-rules.ts";

const period = { begin_time: time, end_time: time };
/**
 * A lone begin_time passes these members, so the operations that spread them also take
 * periodOrNone, which refuses it.
 */
const optionalPeriod = { "begin_time?": time, "end_time?": time };
const paging = { "limit?": upTo(100), "cursor?": text };
const place = { "location?": text, "meeting_room_id?": id, "timezone?": timezone };
/**
 * Holds what a schedule and a meeting have in common. is_all_day is added only for schedules, so a
 * meeting that carries it is refused as having an unknown key.
 */
const newEvent = { subject: text, ...period, "attendees?": people, ...place };
/**
 * Attendees are changed by adding and removing, not by replacing the list, so a plain attendees
 * key is refused in an update.
 */
const changedEvent = {
  "subject?": text,
  ...optionalPeriod,
  "add_attendees?": people,
  "remove_attendees?": people,
  ...place,
};
const deadline = { type: oneOf("date", "datetime"), value: text };
const MOST_TODOS = 20;
/**
 * The items are required, so an empty list is refused just like one of 21.
 */
const todos = { items: records({ todo_id: id }, MOST_TODOS) };

/**
 * meeting.get has a lower cap of 10, and it takes objects instead of bare ids so that each can
 * name a sub_meeting_id. For an update without a new time both times are left out, which
 * periodOrNone allows.
 */
export const planningOperations = [
  read("calendar.schedules.list", period),
  read("calendar.schedules.get", { schedule_ids: listOf(id) }),
  write("calendar.schedules.create", { ...newEvent, "is_all_day?": flag }),
  write("calendar.schedules.update", { schedule_id: id, ...changedEvent, "is_all_day?": flag }, periodOrNone),
  write("calendar.schedules.cancel", { schedule_id: id }),

  read("meeting.list", { ...optionalPeriod, ...paging }, periodOrNone),
  read("meeting.get", { meeting_ids: records({ meeting_id: id, "sub_meeting_id?": id }, 10) }),
  read("meeting.rooms.search", {
    ...period,
    "building_name?": text,
    "building_city?": text,
    "floor_name?": text,
    "room_keyword?": text,
    "min_capacity?": number,
  }),
  write("meeting.create", newEvent),
  write("meeting.update", { meeting_id: id, ...changedEvent }, periodOrNone),
  write("meeting.cancel", { meeting_id: id }),

  read("todo.list", {
    "limit?": upTo(MOST_TODOS),
    "cursor?": text,
    // Without it, the open ones alone are listed.
    "status_filter?": listOf(oneOf("proceed", "finished")),
    "keywords?": oneOrMore(text),
  }),
  read("todo.get", todos),
  write("todo.create", {
    items: records(
      { title: text, "description?": text, "follower_ids?": listOf(id), "deadline?": record(deadline) },
      MOST_TODOS,
    ),
  }),
  write(
    "todo.update",
    {
      items: records(
        {
          todo_id: id,
          "title?": text,
          "description?": text,
          "followers?": people,
          "deadline?": refined(
            record({ "type?": deadline.type, "value?": deadline.value }),
            ({ type, value }) => (type === undefined) === (value === undefined),
          ),
        },
        MOST_TODOS,
      ),
    },
    { note: "followers replaces the whole list, and {} clears a deadline" },
  ),
  write(
    "todo.finish",
    { items: records({ todo_id: id, "finished_all?": flag }, MOST_TODOS) },
    { note: "without finished_all only the user's own part is finished" },
  ),
  write("todo.delete", todos),
];
