import type { MemberHandlers, MemberTable } from "../../bridge/members.ts";
import type { Language } from "../../shared/preferences/desktop-preferences.ts";
import { appsNotIncluded } from "../../shared/skills/apps-not-included.ts";
import { failWith } from "./request-door.ts";

/** Handlers for the requests of an app that this version doesn't include. Each says so, as the app's panel does. */
export function refuseNotIncluded<Table extends MemberTable>(
  table: Table,
  app: keyof typeof appsNotIncluded,
  language: () => Language,
): MemberHandlers<Table> {
  const refuse = () => failWith(appsNotIncluded[app][language()])();
  return Object.fromEntries(Object.keys(table).map((name) => [name, refuse])) as unknown as MemberHandlers<Table>;
}
