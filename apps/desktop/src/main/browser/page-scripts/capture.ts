// The page scripts that detect a sign-in form and record the sign-in. Both run in `VAULT_WORLD`.
import { FIND_ALL, SECRET_FIELD_JS } from '.'
import { formShown, readSignIn, siteOf, watchAnswers, watchSignIn } from './in-page/sign-in-watcher.js'

const IS_SECRET = `(field) => field.getAttribute('data-pmx-secret') !== 'username' &&
  (${SECRET_FIELD_JS}(field) || globalThis.__pmxMasked?.has?.(field))`

/** Whether the page shows a sign-in form. */
export const FORM_AGAIN_JS = `(${formShown})(${IS_SECRET}, ${FIND_ALL})`

/**
 * Resolves with a `CapturedLogin` once the person signs in. Resolves with "busy" when the page is already being
 * watched, and with null when it cannot be watched or goes away.
 */
export const CAPTURE_JS = `(${watchSignIn})({
  read: (form) => (${readSignIn})(form, ${IS_SECRET}, ${FIND_ALL}),
  formShown: () => ${FORM_AGAIN_JS},
  findAll: ${FIND_ALL},
  watchAnswers: (since) => (${watchAnswers})(since, ${siteOf})
})`
