// A stand-in Feishu with many tasks and a full calendar. Its argument is the folder for its data.
import { newEvent, newTask, PRACTICE_USER } from "../feishu/company.ts";
import { startStandInFeishu } from "../feishu/stand-in-feishu.ts";

const [folder = "", taskCount, eventCount] = process.argv.slice(2);
const feishu = await startStandInFeishu(folder);
const user = feishu.company.users[PRACTICE_USER]!;
user.tasks = Array.from({ length: Number(taskCount) }, (_, index) => newTask(`任务 ${index}`));
user.calendars[1]!.events = Array.from({ length: Number(eventCount) }, (_, index) =>
  newEvent(`会议 ${index}`, Date.now() + (index - 250) * 2 * 3_600_000),
);
process.on("disconnect", () => process.exit());
process.send!({ client: feishu.client, settings: await feishu.settings() });
