// The one list of the host's subjects. Nothing depends on its order.

export { executor } from "./actions/executor/subject.ts";
export { actions } from "./actions/subject.ts";
export { automation } from "./agent/automation/subject.ts";
export { checkpoints } from "./agent/checkpoints/subject.ts";
export { controlCommands } from "./agent/control-commands/subject.ts";
export { informationalTools } from "./agent/informational/subject.ts";
export { sideEffects } from "./agent/side-effects/subject.ts";
export { turn } from "./agent/turn/subject.ts";
export { attention } from "./attention/subject.ts";
export { context } from "./context/subject.ts";
export { diagnostics } from "./diagnostics/subject.ts";
export { approvals } from "./permissions/approvals/subject.ts";
export { permissions } from "./permissions/gate/subject.ts";
export { providers } from "./providers/subject.ts";
export { admission } from "./sessions/admission/subject.ts";
export { compaction } from "./sessions/compaction/subject.ts";
export { events } from "./sessions/events/subject.ts";
export { pause } from "./sessions/pause/subject.ts";
export { settlement } from "./sessions/settlement/subject.ts";
export { sessionState } from "./sessions/state/subject.ts";
export { subagents } from "./sessions/subagents/subject.ts";
export { threads } from "./sessions/threads/subject.ts";
export { timeline } from "./sessions/timeline/subject.ts";
export { account } from "./velmora/subject.ts";
export { projection } from "./workbench/projection/subject.ts";
export { workbench } from "./workbench/subject.ts";
