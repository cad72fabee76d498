const SECRET_FORMS = [
  /AKIA[A-Z0-9]{16}/,
  /-----BEGIN (?:(?:RSA|EC|OPENSSH|PGP|DSA) )?PRIVATE KEY/,
  /\bgh[pousr]_[A-Za-z0-9]{36}/,
  /\bgithub_pat_\w{40}/,
  /\bsk-ant-[\w-]{20}/,
  /\bsk-(?:proj-[\w-]{32}|[A-Za-z0-9]{32})/,
  /\bAIza[\w-]{35}/,
  /\bxox[baprs]-[A-Za-z0-9-]{10}/,
  // Also matches at the end of a longer name (DB_PASSWORD, clientSecret), and names in quotes as in JSON.
  /(?:secret|token|passwd|password|api[_-]?key)["']?\s*[:=]\s*["'][^\s"']{12,}["']/i,
]

/** Whether the text contains a known kind of key, or assigns a long value to a name like "password". */
export const looksSecret = (text: string): boolean => SECRET_FORMS.some((form) => form.test(text))
