const inlineScript =
  /<script\b(?![^>]*\ssrc\s*=)[^>]*>|<[^>]+\s(?:on\w+\s*=|href\s*=\s*["']?\s*javascript:)[^>]*>/i

/**
 * The pages' content policy runs scripts from files only; any other would silently never run.
 * @param {string} html
 * @returns {string | undefined} the tag at fault
 */
export const findInlineScript = (html) => html.match(inlineScript)?.[0]
