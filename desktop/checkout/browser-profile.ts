// The window speaks for the application alone: the browser asks nothing, and keeps nothing of what the user types.
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../../shared/rules.ts";

const [ALLOWED, BLOCKED] = [1, 2];

/** What a page may ask the user for, by the browser's names. The application's own pages have it without a question. */
const ownPermissions = [
  "clipboard",
  "local_network",
  "local_network_access",
  "loopback_network",
  "media_stream_camera",
  "media_stream_mic",
  "notifications",
];
const refusedPermissions = [
  "ar",
  "bluetooth_guard",
  "bluetooth_scanning",
  "captured_surface_control",
  "file_system_read_guard",
  "file_system_write_guard",
  "geolocation",
  "hand_tracking",
  "hid_guard",
  "idle_detection",
  "keyboard_lock",
  "local_fonts",
  "midi_sysex",
  "nfc_devices",
  "protected_media_identifier",
  "serial_guard",
  "storage_access",
  "top_level_storage_access",
  "usb_guard",
  "vr",
  "web_app_installation",
  "window_placement",
];

/** Logins, cards, what was typed into forms, and the pages of the last window, which the browser would offer again. */
const kept = ["Login Data", "Login Data For Account", "Web Data", "Account Web Data", "Sessions", "Sessions_Encrypted"];

/** Runs before the browser starts, which reads its preferences only then. */
export function prepareBrowserProfile(profile: string, applicationOrigin?: string): void {
  const folder = join(profile, "Default");
  mkdirSync(folder, { recursive: true });
  for (const name of kept) {
    for (const end of ["", "-journal", "-wal", "-shm"])
      rmSync(join(folder, name + end), { recursive: true, force: true, maxRetries: 5 });
  }
  const file = join(folder, "Preferences");
  writeFileSync(file, JSON.stringify(merged(readPreferences(file), silentPreferences(applicationOrigin))));
}

function silentPreferences(applicationOrigin?: string) {
  const allowed = applicationOrigin ? { [`${applicationOrigin}:443,*`]: { setting: ALLOWED } } : {};
  const permissions = [...ownPermissions, ...refusedPermissions];
  return {
    autofill: { enabled: false, profile_enabled: false, credit_card_enabled: false },
    credentials_enable_autosignin: false,
    credentials_enable_service: false,
    custom_handlers: { enabled: false },
    // Never: it would connect to whatever a foreign page names, before the page's policy is asked.
    net: { network_prediction_options: 2 },
    payments: { can_make_payment_enabled: false },
    profile: {
      content_settings: { exceptions: Object.fromEntries(ownPermissions.map((name) => [name, allowed])) },
      default_content_setting_values: Object.fromEntries(permissions.map((name) => [name, BLOCKED])),
      // After a crash the browser would offer to open the last pages again.
      exit_type: "Normal",
      password_manager_enabled: false,
      password_manager_leak_detection: false,
    },
    signin: { allowed: false, allowed_on_next_startup: false },
    translate: { enabled: false },
  };
}

/** A crash can leave the file half written, and the browser too would begin anew then. */
function readPreferences(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return {};
  }
}

function merged(old: unknown, wanted: unknown): unknown {
  if (!isRecord(wanted)) return wanted;
  const members = Object.entries(wanted).map(([name, value]) => [name, merged(isRecord(old) && old[name], value)]);
  return { ...(isRecord(old) && old), ...Object.fromEntries(members) };
}
