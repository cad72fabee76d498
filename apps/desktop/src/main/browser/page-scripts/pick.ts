import { markupWithoutSecrets } from '@pelmoria/contract'
import { SECRET_FIELD_JS } from '.'
import { describeElement, makePickBox, pageSelector, pick } from './in-page/picker.js'

export const HTML_MAX = 3000

/** Answers once the person has clicked an element: its description, or null when the pick was cancelled. */
export const PICK_JS = `(${pick})(${makePickBox}).then((element) => element && (${describeElement})(element, {
  htmlMax: ${HTML_MAX}, pageSelector: ${pageSelector},
  isSecretField: ${SECRET_FIELD_JS}, markupWithoutSecrets: ${markupWithoutSecrets}
}))`

export const CANCEL_JS = 'window.__pmxPick?.cancel?.()'
