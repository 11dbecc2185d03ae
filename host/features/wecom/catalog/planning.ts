// Calendar, meetings and to-dos.
import { read, write } from "./operation-spec.ts";
import { flag, id, listOf, number, oneOf, record, records, text, time, timezone } from "./value-rules.ts";

const period = { begin_time: time, end_time: time };
const paging = { "limit?": number, "cursor?": text };
const details = {
  "description?": text,
  "location?": text,
  "attendees?": records({ userid: id }),
  "meeting_room_id?": id,
  "timezone?": timezone,
};
const newEvent = { subject: text, ...period, ...details };
const changedEvent = { "subject?": text, "begin_time?": time, "end_time?": time, ...details };
const todoDetails = {
  "description?": text,
  "deadline?": record({ type: oneOf("date", "datetime"), value: text }),
  "follower_ids?": listOf(id),
};
const todos = { items: records({ todo_id: id }) };

export const planningOperations = [
  read("calendar.schedules.list", period),
  read("calendar.schedules.get", { schedule_ids: listOf(id) }),
  write("calendar.schedules.create", { ...newEvent, "is_all_day?": flag }),
  write("calendar.schedules.update", { schedule_id: id, ...changedEvent }),
  write("calendar.schedules.cancel", { schedule_id: id }),

  read("meeting.list", { ...period, ...paging }),
  read("meeting.get", { meeting_ids: records({ meeting_id: id, "sub_meeting_id?": id }) }),
  read("meeting.rooms.search", { ...period, "building_id?": id }),
  write("meeting.create", newEvent),
  write("meeting.update", { meeting_id: id, ...changedEvent }),
  write("meeting.cancel", { meeting_id: id }),

  read("todo.list", paging),
  read("todo.get", todos),
  write("todo.create", { items: records({ title: text, ...todoDetails }) }),
  write("todo.update", { items: records({ todo_id: id, "title?": text, ...todoDetails }) }),
  write("todo.finish", todos),
  write("todo.delete", todos),
];
