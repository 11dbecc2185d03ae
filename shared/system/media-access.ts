export type MediaAccessStatus = "not-determined" | "granted" | "denied" | "restricted" | "unknown";

/** Returns whether the operating system lets the application record. May throw. */
export type MediaAccess = (device: "microphone" | "screen") => MediaAccessStatus;
