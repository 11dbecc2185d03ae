import type { imageToUiMembers } from "./channels/image-to-ui.ts";
import * as tables from "./channels.ts";
import type { BridgeApi } from "./members.ts";

/** The members that lie directly on `corvantaApi`, a table for each subject. */
export const DEFAULT_CHANNELS = { ...tables };

type Tables = typeof DEFAULT_CHANNELS;
type Apis = { [Group in keyof Tables]: BridgeApi<Tables[Group]> };
type Joined<Api> = (Api extends unknown ? (api: Api) => void : never) extends (all: infer All) => void ? All : never;

export type CorvantaApi = Joined<Apis[keyof Apis]> & {
  readonly imageToUi: BridgeApi<typeof imageToUiMembers>;
  /** The path of a file that the user picked or dropped; empty when it has none. */
  getPathForFile(file: File): Promise<string>;
};

declare global {
  var corvantaApi: CorvantaApi;
}
