import { errorMessage } from "../../shared/text/error-message.ts";

/** True when the host refused a change because the settings had changed since the page read them. */
export const isRevisionConflict = (error: unknown): boolean => /revision|conflict|版本|冲突/i.test(errorMessage(error));
