import { desktopMembers } from "./channels/desktop.ts";
import type { BridgeApi, MemberTable } from "./members.ts";

/** Every member of `corvantaApi`, a table for each subject. */
export const bridgeTables = { desktop: desktopMembers };

type Tables = typeof bridgeTables;
type Union<Table> = (Table extends unknown ? (table: Table) => void : never) extends (all: infer All) => void
  ? All
  : never;
type AllMembers = Union<Tables[keyof Tables]>;

export type CorvantaApi = BridgeApi<AllMembers extends MemberTable ? AllMembers : never>;

declare global {
  var corvantaApi: CorvantaApi;
}
