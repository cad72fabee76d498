import { markupWithoutSecrets } from '@pelmoria/contract'
import { SECRET_FIELD_JS } from '.'
import { describeElement, makePickBox, pageSelector, pick } from './in-page/picker.js'

export const HTML_MAX = 3000

/** Resolves with the description of the element that the person clicked, or null when the pick was cancelled. */
export const PICK_JS = `(${pick})(${makePickBox}).then((element) => element && (${describeElement})(element, {
  htmlMax: ${HTML_MAX}, pageSelector: ${pageSelector},
  isSecretField: ${SECRET_FIELD_JS}, markupWithoutSecrets: ${markupWithoutSecrets}
}))`

export const CANCEL_JS = 'window.__pmxPick?.cancel?.()'
