/*
 * Builds the agenda panel in the given element and supplies `agendaWindow` for the caller.
 */
import type { PanelServices } from "../panel.ts";
import { type AgendaPanel, createAgendaPanel } from "./agenda-panel.ts";
import { agendaWindow } from "./glue.ts";

export const mount = (root: HTMLElement, page: PanelServices): AgendaPanel =>
  createAgendaPanel(root, page, agendaWindow);
