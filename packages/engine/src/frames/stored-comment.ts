import {
  type CommentEdit,
  type FrameComment,
  type FrameRegion,
  fields,
  MAX_COMMENT_TEXT,
  parseJson,
} from '@pelmoria/contract'
import { isWholeNumber, keysOf } from './value-checks'

export type StoredComment = Omit<FrameComment, 'at'>

export const COMMENT_MARKER = 'pmx-comment'
const COMMENT_HEAD = ` ${COMMENT_MARKER} `
const COMMENT_ID = /^[a-z0-9]{8,32}$/
/** The maximum length of the stored data. An escaped character of the text takes six. */
const MAX_COMMENT_DATA = COMMENT_HEAD.length + 6 * MAX_COMMENT_TEXT + 200

const isId = (value: unknown): value is string => typeof value === 'string' && COMMENT_ID.test(value)

const isText = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_COMMENT_TEXT && value.trim() !== ''

const regionOf = (value: unknown): FrameRegion | null => {
  if (!Array.isArray(value) || value.length !== 4 || !value.every(Number.isFinite)) return null
  // In ten-thousandths, so that the sums are exact. Rounding can make a sum one too large.
  const [x, y, w, h] = value.map((part) => Math.round(part * 1e4)) as FrameRegion
  const fits = x >= 0 && y >= 0 && w > 0 && h > 0 && x + w <= 10_001 && y + h <= 10_001
  return fits ? [x / 1e4, y / 1e4, w / 1e4, h / 1e4] : null
}

export const commentEditOf = (value: unknown): CommentEdit | null => {
  const { text, region, update, remove } = fields(value)
  switch (keysOf(value)) {
    case 'text':
      return isText(text) ? { text } : null
    case 'region text': {
      const rounded = regionOf(region)
      return rounded && isText(text) ? { region: rounded, text } : null
    }
    case 'text update':
      return isId(update) && isText(text) ? { update, text } : null
    case 'remove':
      return isId(remove) ? { remove } : null
    default:
      return null
  }
}

/** The content of the HTML comment. Characters are escaped so that no text can end the comment early. */
export const commentText = ({ id, text, ts, region }: StoredComment): string => {
  const json = JSON.stringify({ id, text, ts, region })
  return `${COMMENT_HEAD}${json.replace(/[-<>]/g, (sign) => `\\u00${sign.charCodeAt(0).toString(16)}`)} `
}

/** Accepts only the exact form that `commentText` writes. */
export const storedComment = (data: string): StoredComment | null => {
  if (data.length > MAX_COMMENT_DATA || !data.startsWith(COMMENT_HEAD)) return null
  const { id, text, ts, region } = fields(parseJson(data.slice(COMMENT_HEAD.length)))
  if (!isId(id) || !isText(text) || !isWholeNumber(ts)) return null
  const rounded = regionOf(region)
  const comment = { id, text, ts, ...(rounded && { region: rounded }) }
  return commentText(comment) === data ? comment : null
}
