/*
 * Lets the user choose how a film is made and supply the files for it. The provider's profile
 * decides which modes are working buttons and which are disabled with a reason. The lasting
 * `materialSlots` element is placed below them without being filled here, and the host's library
 * of pictures is offered as actions of the section.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { VideoMode } from "../../../../../shared/account/media-models.ts";
import { studioSection } from "../../look/studio-layout.ts";
import { iconAction } from "../../look/task-card.ts";
import { switchPromptCorvantaVideoMode } from "../draft/change-settings.ts";
import { modeLabel, modeUnavailableReason } from "../draft/modes.ts";
import { PROMPT_CORVANTA_VIDEO_MODES } from "../draft/provider-catalogue.ts";
import { providerProfile } from "../draft/provider-profile.ts";
import { capturePromptCorvantaVideoReferenceContext } from "../references/draft-context.ts";
import { preparePromptCorvantaVideoSemanticPicker } from "../references/frames-to-references.ts";
import { isTakingReferences } from "../references/library-import.ts";
import { pickerRoleMatchesMode } from "../references/picker-roles.ts";
import type { VideoStudio } from "../studio.ts";
import { t } from "./texts.ts";

/** What the film is made from: the mode, and the files that the mode works with. */
export function modeSection(studio: VideoStudio): TemplateResult {
  const { modes } = providerProfile(studio);
  // The full list is walked below and this one only picks the kind of button, so a mode keeps its
  // position whichever provider is chosen.
  const missing = PROMPT_CORVANTA_VIDEO_MODES.filter((mode) => !modes.includes(mode));
  return studioSection(
    t("modes"),
    html`<div class="mode-choice" role="group" aria-label=${t("modes")}>
        ${PROMPT_CORVANTA_VIDEO_MODES.map((mode) =>
          missing.includes(mode) ? missingMode(studio, mode) : modeButton(studio, mode),
        )}
      </div>
      ${studio.elements.materialSlots}`,
    renderVideoReferenceLibraryActions(studio),
  );
}

/**
 * Locked while no references are taken, as a change of mode affects the files that belong to it.
 */
function modeButton(studio: VideoStudio, mode: VideoMode): TemplateResult {
  return html`<button
    type="button"
    class="filter-chip"
    aria-pressed=${mode === studio.state.mode}
    ?disabled=${!isTakingReferences(studio)}
    @click=${() => void switchPromptCorvantaVideoMode(studio, mode)}
  >
    ${modeLabel(mode)}
  </button>`;
}

/** The frame takes the focus that a disabled button can't, so that everybody can learn the reason. */
function missingMode(studio: VideoStudio, mode: VideoMode): TemplateResult {
  // The reason depends on the provider as well as the mode, and serves as both the spoken label
  // and the tooltip.
  const reason = modeUnavailableReason(studio, studio.state.providerId, mode);
  return html`<span role="group" tabindex="0" aria-disabled="true" aria-label=${reason} data-tooltip=${reason}>
    <button type="button" class="filter-chip" aria-pressed="false" disabled>${modeLabel(mode)}</button>
  </span>`;
}

/** Ready-made pictures as references. */
function renderVideoReferenceLibraryActions(studio: VideoStudio): TemplateResult | typeof nothing {
  const { pickLibraryReference } = studio.options;
  // A host that offers no library gets no actions at all, rather than disabled ones.
  if (!pickLibraryReference) return nothing;
  const action = (tab: "characters" | "favorites", icon: string) =>
    iconAction({
      label: t(tab),
      icon,
      disabled: !isTakingReferences(studio),
      // When the current mode takes no general references, the draft is prepared for them first.
      // If that returns false, the library doesn't open and the user stays where they were.
      async run() {
        // Whatever is chosen would be refused by the other modes.
        if (!pickerRoleMatchesMode(studio, "reference") && !(await preparePromptCorvantaVideoSemanticPicker(studio))) {
          return;
        }
        // Captured after the wait above, so the context describes the draft as the preparation
        // left it. Taken earlier, it could describe a draft that has changed since.
        pickLibraryReference(tab, capturePromptCorvantaVideoReferenceContext(studio));
      },
    });
  return html`${action("characters", "users")}${action("favorites", "heart")}`;
}
