/*
 * Reads the skills from the page state, falling back to one shared empty list.
 */
import { state } from "../../shell/state.ts";
import type { SkillRecord } from "../text/streaming/skill-chips.ts";

const none: readonly SkillRecord[] = [];

export const registeredSkills = (): readonly SkillRecord[] => state.skillRegistry?.skills ?? none;
