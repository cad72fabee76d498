// The texts of the scripts that run in pages of the embedded browser, all in `VAULT_WORLD`. The functions of `in-page`
// travel as text, so they know nothing but their arguments and what every page has.
import { type FillField, isSecretField } from '@pelmoria/contract'
import { hideCursor, makeOverlay, showCursor } from './in-page/ai-cursor.js'
import { fire, press, readValue, setValue, submitForm, typeInto, writeInto } from './in-page/fields.js'
import {
  codeShown,
  filledList,
  filledShown,
  focusOnSecret,
  isCopied,
  passwordShown,
} from './in-page/filled-fields.js'
import { fill } from './in-page/filler.js'
import { findAll, member, readText } from './in-page/find.js'
import { readKeyText, readSnapshot, removeRefs } from './in-page/snapshot.js'
import { cutText } from './key-words'

/**
 * The script world whose globals, setters and event types the page's own scripts cannot reach. There `document.body` is
 * the body, also in a page with a frame of that name, and `self.origin` is what the browser takes the page for.
 */
export const VAULT_WORLD = '4077'

export interface PageReading {
  title: string
  url: string
  /** "null" for a document of no site, as one that its site has put into a sandbox. */
  origin: string
  elements: string
  text: string
  /** The last ref that was given. */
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

/** A function of one element. */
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
 * Answers a `PageReading`, or `{ shown: true }` from the top page and `{ skip: true }` from a frame. A refusal leaves
 * the old refs, which the agent still holds. Marks in a frame are never the vault's own.
 */
export const snapshotJs = (start: number, frame: boolean): string => `(() => {
  ${frame ? `if (${NO_SIZE}) return { skip: true }` : `if (${SHOWN_FN}()) return { shown: true }`};
  ${REMOVE_REFS_JS};
  return (${readSnapshot})(${start}, ${cutText}, ${READERS})
})()`
export const SNAPSHOT_JS = snapshotJs(0, false)

export const KEY_TEXT_JS = `(${readKeyText})(${READERS})`
export const FRAME_KEY_TEXT_JS = `${NO_SIZE} ? '' : ${KEY_TEXT_JS}`

/** `body` has the element as `element`. */
const refJs = (ref: string, body: string): string => `((element) => {
  if (!element) return ${literal(noElement(refDigits(ref)))};
  ${body}
})(${elementJs(ref)})`

export const clickJs = (ref: string): string =>
  refJs(ref, `return (${press})(element).then(() => 'clicked [${refDigits(ref)}]')`)

/** Answers "typed", "secret", "not-taken", or that there is no such element. */
export const typeJs = (ref: string, text: string, submit: boolean): string =>
  refJs(ref, `return (${typeInto})(element, ${literal(text)}, ${submit}, ${FIELD_HELPERS})`)

export const valueJs = (ref: string): string => `(${readValue})(${elementJs(ref)}, ${SECRET_FIELD_JS})`

/** Answers "filled", "ok" to a dry run (a value of null), or a `FillRefusal`. */
export const fillJs = (
  ref: string,
  value: string | null,
  field: FillField,
  origins: string[],
  submit: boolean,
): string => `(${fill})(${elementJs(ref)}, ${literal({ value, field, origins, submit })}, ${FIELD_HELPERS})`

export const SECRET_SHOWN_ISO_JS = `(${filledShown})(${listJs('__pmxFilled')}, ${IS_COPIED}) || ${SHOWN_FN}()`
export const CODE_SHOWN_ISO_JS = `(${codeShown})(${listJs('__pmxFilledCodes')})`
export const FOCUS_SECRET_JS = `(${focusOnSecret})([...${listJs('__pmxFilled')}, ...${listJs('__pmxFilledCodes')}])`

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
