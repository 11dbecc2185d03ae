/** The rounds of tool calls that a turn may take without hearing from the user. */
export const maxInformationalToolLoops = 40;

/** The rounds in a row that may bring nothing new before the model has to answer. */
export const maxNoProgressInformationalToolRounds = 3;
