/** The rounds of tool calls that a turn may take without hearing from the user. */
export const maxInformationalToolLoops = 40;

/** The rounds in a row that may bring nothing new before the model has to answer. */
export const maxNoProgressInformationalToolRounds = 3;

export const budgetExhausted = `This informational tool call was not executed because the informational tool budget of ${maxInformationalToolLoops} was exhausted.`;
