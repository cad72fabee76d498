// The texts of the scripts that run in pages of the embedded browser, all in `VAULT_WORLD`. The functions of `in-page`
// are sent as text, so they can use only their arguments and the page's own globals.
import { type FillField, isSecretField } from '@pelmoria/contract'
import { hideCursor, makeOverlay, showCursor } from './in-page/ai-cursor.js'
import { fire, press, readValue, setValue, submitForm, typeInto, writeInto } from './in-page/fields.js'
import {
  filledList,
  filledShown,
  isCopied,
  isSecretFocused,
  oneTimeCodeShown,
  passwordShown,
} from './in-page/filled-fields.js'
import { fill } from './in-page/filler.js'
import { findAll, member, readText } from './in-page/find.js'
import { readKeyText, readSnapshot, removeRefs } from './in-page/snapshot.js'
import { cutText } from './key-words'

/**
 * The isolated script world of our scripts. The page's own scripts cannot change its globals, setters and event types.
 * There `document.body` is the body, even if a frame has that name, and `self.origin` is the document's real origin.
 */
export const VAULT_WORLD = '4077'

export interface PageReading {
  title: string
  url: string
  /** "null" for a document without an origin, such as a sandboxed one. */
  origin: string
  elements: string
  text: string
  /** The number of the last ref. */
  count: number
}

export type ValueResult =
  { ok: false } | { ok: true; secret: true } | { ok: true; value: string; origin: string }
export type FillRefusal =
  'no-element' | 'frame' | 'not-https' | 'origin' | 'field' | 'form-target' | 'form-get'
export type CursorKind = 'click' | 'type'

const literal = JSON.stringify

export const refDigits = (ref: string): string => ref.replace(/\D/g, '')
export const refSelector = (ref: string): string => `[data-pmx-ref="${refDigits(ref)}"]`
export const noElement = (ref: string): string => `no element [${ref}]: take a new browser_snapshot`

export const FIND_ALL = `(${findAll})`
const READERS = `${FIND_ALL}, ${readText}, ${member}`
const firstJs = (selector: string) => `${FIND_ALL}(${literal(selector)})[0]`
const elementJs = (ref: string) => firstJs(refSelector(ref))
const listJs = (name: '__pmxFilled' | '__pmxFilledCodes') => `(${filledList})('${name}')`

/** Takes an element; returns whether it is a field for a secret. */
export const SECRET_FIELD_JS = `(${isSecretField})`
const FIELD_HELPERS = `{
  isSecretField: ${SECRET_FIELD_JS}, setValue: ${setValue}, fire: ${fire}, submitForm: ${submitForm},
  writeInto: ${writeInto}
}`
const IS_COPIED = `((field) => (${isCopied})(field, ${READERS}))`
const SHOWN_FN = `(() => (${passwordShown})(${IS_COPIED}, ${FIND_ALL}))`
const NO_SIZE = '(innerWidth < 1 || innerHeight < 1)'

export const REMOVE_REFS_JS = `(${removeRefs})(${FIND_ALL}, ${member})`

/**
 * Returns a `PageReading`, or `{ shown: true }` when the top page shows a filled secret, or `{ skip: true }` for a
 * frame without a size. In the last two cases the old refs stay, since the agent still uses them. Frames are not
 * searched for filled secrets, since the vault never fills them.
 */
export const snapshotJs = (start: number, frame: boolean): string => `(() => {
  ${frame ? `if (${NO_SIZE}) return { skip: true }` : `if (${SHOWN_FN}()) return { shown: true }`};
  ${REMOVE_REFS_JS};
  return (${readSnapshot})(${start}, ${cutText}, ${READERS})
})()`
export const SNAPSHOT_JS = snapshotJs(0, false)

export const KEY_TEXT_JS = `(${readKeyText})(${READERS})`
export const FRAME_KEY_TEXT_JS = `${NO_SIZE} ? '' : ${KEY_TEXT_JS}`

/** Runs `body` with the ref's element as `element`. */
const refJs = (ref: string, body: string): string => `((element) => {
  if (!element) return ${literal(noElement(refDigits(ref)))};
  ${body}
})(${elementJs(ref)})`

export const MOVED_ON = 'moved-on'

/**
 * Runs `code` only in a document of the site, and returns `MOVED_ON` in any other one. A sandboxed document has no
 * origin, so its address counts, which is also the site that the person has allowed.
 */
export const onSiteJs = (site: string | null, code: string): string =>
  `[self.origin, location.origin].includes(${literal(String(site))}) ? ${code} : ${literal(MOVED_ON)}`

export const clickJs = (ref: string): string =>
  refJs(ref, `return (${press})(element).then(() => 'clicked [${refDigits(ref)}]')`)

/**
 * A script that types into the element. It returns "typed", "secret", "not-taken", or the message that there is no such
 * element.
 */
export const typeJs = (ref: string, text: string, submit: boolean): string =>
  refJs(ref, `return (${typeInto})(element, ${literal(text)}, ${submit}, ${FIELD_HELPERS})`)

export const valueJs = (ref: string): string => `(${readValue})(${elementJs(ref)}, ${SECRET_FIELD_JS})`

/**
 * The script returns "filled" or a `FillRefusal`. With a `value` of null it only tests the field, and returns "ok" in
 * place of "filled".
 */
export const fillJs = (
  ref: string,
  value: string | null,
  field: FillField,
  origins: string[],
  submit: boolean,
): string => `(${fill})(${elementJs(ref)}, ${literal({ value, field, origins, submit })}, ${FIELD_HELPERS})`

export const SECRET_SHOWN_ISO_JS = `(${filledShown})(${listJs('__pmxFilled')}, ${IS_COPIED}) || ${SHOWN_FN}()`
export const CODE_SHOWN_ISO_JS = `(${oneTimeCodeShown})(${listJs('__pmxFilledCodes')})`
export const FOCUS_SECRET_JS = `(${isSecretFocused})([...${listJs('__pmxFilled')}, ...${listJs('__pmxFilledCodes')}])`

const AI_CURSOR_ACCENT = '#c8f135'
const AI_CURSOR_INK = '#111214'
const AI_CURSOR_EASE = 'cubic-bezier(0.45, 0, 0.1, 1)'
const AI_CURSOR_LABELS = { click: '누르기', type: '입력' }

export const aiCursorJs = (selector: string, kind: CursorKind): string => {
  const look = {
    accent: AI_CURSOR_ACCENT,
    ink: AI_CURSOR_INK,
    ease: AI_CURSOR_EASE,
    label: AI_CURSOR_LABELS[kind],
  }
  return `(${showCursor})(${firstJs(selector)}, ${kind === 'type'}, ${literal(look)}, ${makeOverlay})`
}
export const AI_CURSOR_HIDE_JS = `(${hideCursor})()`
