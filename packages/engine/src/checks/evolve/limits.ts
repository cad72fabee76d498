/** The longest content of any proposed file. */
export const MAX_RULE_CHARS = 64_000
/** The longest change that a card or note shows, and so the longest change of a file that runs. */
export const DIFF_CHARS = 6000
/** A rule file may not grow past this. */
export const RULES_MAX_CHARS = 6000
/** The longest replacement in one edit of a rule file; the text to find may be twice as long. */
export const RULE_EDIT_CHARS = 1500
