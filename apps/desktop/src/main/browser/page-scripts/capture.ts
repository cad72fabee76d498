// Both scripts run in `VAULT_WORLD`.
import { FIND_ALL, SECRET_FIELD_JS } from '.'
import { formShown, readSignIn, siteOf, watchAnswers, watchSignIn } from './in-page/sign-in-watcher.js'

const IS_SECRET = `(field) => field.getAttribute('data-pmx-secret') !== 'username' &&
  (${SECRET_FIELD_JS}(field) || globalThis.__pmxMasked?.has?.(field))`

/** Whether the page shows a sign-in form. */
export const FORM_AGAIN_JS = `(${formShown})(${IS_SECRET}, ${FIND_ALL})`

/** Answers a `CapturedLogin` once the person signs in; "busy" when a watcher is there already; else null. */
export const CAPTURE_JS = `(${watchSignIn})({
  read: (form) => (${readSignIn})(form, ${IS_SECRET}, ${FIND_ALL}),
  formShown: () => ${FORM_AGAIN_JS},
  findAll: ${FIND_ALL},
  watchAnswers: (since) => (${watchAnswers})(since, ${siteOf})
})`
