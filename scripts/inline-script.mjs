const inlineScript =
  /<script\b(?![^>]*\ssrc\s*=)[^>]*>|<[^>]+\s(?:on\w+\s*=|href\s*=\s*["']?\s*javascript:)[^>]*>/i

/**
 * Finds an inline script. The pages' content security policy allows only scripts from files, and silently ignores others.
 * @param {string} html
 * @returns {string | undefined} the tag at fault
 */
export const findInlineScript = (html) => html.match(inlineScript)?.[0]
