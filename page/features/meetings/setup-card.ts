/*
 * Draws the choices for a recording: microphone, system audio, language and live transcription.
 * The card has no state of its own. It reads the assistant's settings, and each control writes its
 * change back through `change`, which redraws. `refreshMicDevices` supplies the list of
 * microphones that the card offers.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { selectControl } from "../../controls/choice.ts";
import type { Assistant } from "./assistant.ts";
import { stopTracks } from "./capture/audio-inputs.ts";
import { iconButton } from "./icon-button.ts";
import { t } from "./texts.ts";

export async function refreshMicDevices(assistant: Assistant): Promise<void> {
  const { settings, capture } = assistant;
  // Devices have names only once one was opened. A refusal is reported when the user records.
  await navigator.mediaDevices.getUserMedia({ audio: true }).then(stopTracks, () => {});
  const devices = await navigator.mediaDevices.enumerateDevices();
  assistant.microphones = devices.filter(({ kind }) => kind === "audioinput");
  // A microphone that was unplugged can't stay chosen. With "b" chosen and only "a" and "c" found,
  // the setting becomes "", for which the card shows the first device.
  if (!assistant.microphones.some(({ deviceId }) => deviceId === settings.microphoneId)) settings.microphoneId = "";
  // Comes last because the request above may have changed what the system permits.
  await capture.readPermissions();
}

export function setupCard(assistant: Assistant): TemplateResult {
  const { settings, capture, microphones } = assistant;
  const change = (changes: Partial<typeof settings>) => {
    Object.assign(settings, changes);
    // Runs after the settings are merged, so switching live transcription off takes effect at
    // once, even during a recording. Switching it on is barred then.
    if (!settings.live) capture.stopLiveTranscriptionFlush();
    assistant.draw();
  };
  // A click changes the box itself before any drawing. `live` compares with the box's real state
  // instead of the last rendered one, so the two can't drift apart.
  const checkbox = (name: "systemAudio" | "live", disabled: boolean) =>
    html`<label class="meeting-option">
      <input type="checkbox" .checked=${live(settings[name])} ?disabled=${disabled} @change=${() => change({ [name]: !settings[name] })} />
      ${t(name)}
    </label>`;
  // The browser gives empty labels without permission. Such devices are numbered from 1, so the
  // second one gets number 2.
  const devices = microphones.map(({ deviceId, label }, index) => ({
    value: deviceId,
    label: label || t("numberedMicrophone", { number: index + 1 }),
  }));
  return html`<section class="meeting-setup">
    <div class="field">
      <span class="label">${t("microphone")}</span>
      <div class="meeting-microphone">
        ${selectControl({
          label: t("microphone"),
          value: settings.microphoneId || (devices[0]?.value ?? ""),
          options: devices.length > 0 ? devices : [{ value: "", label: t("defaultMicrophone") }],
          disabled: capture.isActive,
          choose: (microphoneId) => change({ microphoneId }),
        })}
        ${iconButton("refresh", t("refreshMicrophones"), () => refreshMicDevices(assistant), capture.isActive)}
      </div>
    </div>
    ${checkbox("systemAudio", capture.isActive)}
    <div class="field">
      <span class="label">${t("language")}</span>
      ${selectControl({
        label: t("language"),
        value: settings.language,
        options: (["", "zh", "en"] as const).map((value) => ({ value, label: t(value || "automatic") })),
        choose: (language) => change({ language: language as typeof settings.language }),
      })}
    </div>
    ${checkbox("live", capture.isActive && !settings.live)}
  </section>`;
}
