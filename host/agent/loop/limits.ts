/** The rounds of tool calls that a turn may take without hearing from the user. Only a runaway model needs so many. */
export const maxInformationalToolLoops = 1_000;

/** The rounds in a row that may bring nothing new before the model has to answer. */
export const maxNoProgressInformationalToolRounds = 3;

/** The same for commands, which may ask for what happens elsewhere, and for all looks while a program runs. */
export const maxRepeatedRounds = 30;

/** The same where the model waits for something, such as a build: hours, if it pauses between two looks. */
export const maxWaitingRounds = 200;

export const budgetExhausted =
  "This call was not executed: the calls before it brought nothing new, or were too many for one turn.";
