/*
 * Makes the pencil button for one shot; its mark carries the shot's id, and a press opens
 * `editShot` with the film and shot it was drawn with.
 */
import type { DramaProjectDocument, DramaShot } from "../../../../../shared/drama/project-records.ts";
import { dramaAction } from "../../look/action.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { editShot } from "./edit-shot.ts";
import { t } from "./texts.ts";

export const editButton = (screen: QuickScreen, film: DramaProjectDocument, shot: DramaShot) =>
  dramaAction({
    ...{ label: t("edit"), icon: "pencil", kind: "quiet", marks: { "data-drama-quick-edit": shot.id } },
    run: () => editShot(screen, film, shot),
  });
