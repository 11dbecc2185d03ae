/** The oldest versions of the services' command-line clients that take the commands which the host sends. */
export const oldestClientVersions = { feishu: "1.0.56", wecom: "1.3.0" } as const;
