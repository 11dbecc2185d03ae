/** The practice versions of outside services that a checkout offers. Whatever one of them makes is marked as practice. */
export interface StandIns {
  has(service: string): boolean;
  /** Starts the stand-in at its first use, and returns the settings that replace the real service's: addresses, paths. */
  settingsOf(service: string): Promise<Record<string, string>>;
}
