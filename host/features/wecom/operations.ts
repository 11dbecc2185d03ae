export { continueWecomOperationApproval } from "./turn/continue-operation.ts";
export { continueWecomReadGrantApproval } from "./turn/continue-read-grant.ts";
export { prepareWecomWrite } from "./turn/prepare-write.ts";
export {
  buildWecomReadGrantDetail,
  describeWecomCall,
  storedWecomBinding,
  wecomReadNeedsGrant,
  wecomSessionFacts,
} from "./turn/turn-context.ts";
export { answerWecomWait, checkWecomAuthorization, scheduleWecomAuthorizationCheck } from "./waits/check.ts";
export { continueWecomAuthorizationApproval } from "./waits/continue-wait.ts";
export { settleWecomAuthorization } from "./waits/settle.ts";
export { stageWecomAuthorizationApproval, stageWecomReadAuthorization } from "./waits/stage-wait.ts";
