import { joinRender } from "../render.ts";
import { state } from "../state.ts";
import { setActiveView } from "./views.ts";

/** Window bar, views, surfaces, menus, right rail and command palette: joins the page once, when it loads. */
export function startChrome(): void {
  joinRender("views", () => setActiveView(state.activeView));
}
