export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** True when the host refused a change because the settings had changed since the page read them. */
export const isRevisionConflict = (error: unknown): boolean => /revision|conflict|版本|冲突/i.test(errorText(error));
