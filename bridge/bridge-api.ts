import { accountMembers } from "./channels/account.ts";
import { desktopMembers } from "./channels/desktop.ts";
import type { imageToUiMembers } from "./channels/image-to-ui.ts";
import { knowledgeSourceMembers } from "./channels/knowledge.ts";
import { phoneAgentCloudMembers, phoneAgentMembers, phonePreviewMembers } from "./channels/phone-agent.ts";
import * as planned from "./channels/planned.ts";
import { queueMembers, sessionMembers } from "./channels/session.ts";
import { settingsMembers } from "./channels/settings.ts";
import { vidoraAccountMembers } from "./channels/vidora-account.ts";
import { workspaceMembers } from "./channels/workspace.ts";
import type { BridgeApi } from "./members.ts";

/** The members that lie directly on `corvantaApi`, a table for each subject. */
export const DEFAULT_CHANNELS = {
  session: sessionMembers,
  queue: queueMembers,
  turn: planned.turnMembers,
  composer: planned.composerMembers,
  workspace: workspaceMembers,
  desktop: desktopMembers,
  account: accountMembers,
  settings: settingsMembers,
  artifact: planned.artifactMembers,
  update: planned.updateMembers,
  documentation: planned.documentationMembers,
  skill: planned.skillMembers,
  skillManagement: planned.skillManagementMembers,
  taskAttention: planned.taskAttentionMembers,
  knowledge: planned.knowledgeMembers,
  knowledgeSources: knowledgeSourceMembers,
  agenda: planned.agendaMembers,
  wecom: planned.wecomMembers,
  meeting: planned.meetingMembers,
  fieldSales: planned.fieldSalesMembers,
  publishing: planned.publishingMembers,
  media: planned.mediaMembers,
  vidoraAccount: vidoraAccountMembers,
  drama: planned.dramaMembers,
  plugin: planned.creativeMembers,
  socialSource: planned.socialSourceMembers,
  phoneAgent: phoneAgentMembers,
  phoneAgentCloud: phoneAgentCloudMembers,
  phonePreview: phonePreviewMembers,
};

type Tables = typeof DEFAULT_CHANNELS;
type Apis = { [Group in keyof Tables]: BridgeApi<Tables[Group]> };
type Joined<Api> = (Api extends unknown ? (api: Api) => void : never) extends (all: infer All) => void ? All : never;

export type CorvantaApi = Joined<Apis[keyof Apis]> & {
  readonly imageToUi: BridgeApi<typeof imageToUiMembers>;
  /** The path of a file that the person picked or dropped, without asking the host; empty when it has none. */
  getPathForFile(file: File): string;
};

declare global {
  var corvantaApi: CorvantaApi;
}
