/*
 * Reads and changes the comments that are stored as HTML comments in a page's source. Parsing
 * gives the tree, `foundComments` picks the readable comments from it and finds the element after
 * each, and changes are made as splices on the unchanged text. Readers fall back to
 * `sourceTreeOrEmpty`, while `applyComment` parses with `sourceTree` and reports failures as
 * `EditError`.
 */
import { randomBytes } from 'node:crypto'
import type { CommentEdit, FrameComment } from '@pelmoria/contract'
import { EditError } from './edit-error'
import { type SourceTree, sourceTree, sourceTreeOrEmpty } from './source-tree'
import { insertion, type Range, replacement, type Splice, spliced } from './splice'
import {
  COMMENT_MARKER,
  commentEditOf,
  commentText,
  type StoredComment,
  storedComment,
} from './stored-comment'

const MAX_COMMENTS = 200

interface FoundComment extends StoredComment, Range {
  /**
   * The start offset of the element that the comment belongs to. Null for a region, or if
   * something other than an element follows.
   */
  at: number | null
}

/** The stored comments in document order. Of several with the same id, only the first counts. */
const foundComments = (raw: string, tree = sourceTree(raw)): FoundComment[] => {
  const commentEnds = new Map(tree.comments.map(({ start, end }) => [start, end]))
  const elementAfter = (position: number): number | null => {
    let at = position
    // Jumps over whole comments and steps over single blanks, so stacked comments all reach the
    // same element. At the end of the text `charAt` gives an empty string, which ends the loop.
    while (commentEnds.has(at) || /[\t\n\f\r ]/.test(raw.charAt(at))) at = commentEnds.get(at) ?? at + 1
    return tree.elements.has(at) ? at : null
  }

  const found = new Map<string, FoundComment>()
  for (const { data, start, end } of tree.comments) {
    if (found.size === MAX_COMMENTS) break
    const comment = storedComment(data)
    // Unreadable and duplicate comments do not count towards the limit.
    if (!comment || found.has(comment.id)) continue
    found.set(comment.id, { ...comment, start, end, at: comment.region ? null : elementAfter(end) })
  }
  return [...found.values()]
}

/**
 * Builds new objects so that the source range stays internal, and gives either a region or an
 * element offset.
 */
export const commentsOf = (raw: string, tree = sourceTreeOrEmpty(raw)): FrameComment[] =>
  foundComments(raw, tree).map(({ id, text, ts, region, at }) =>
    region ? { id, text, ts, region } : { id, text, ts, at },
  )

/** The number of comments. Parses the page only if it contains the marker of a comment. */
export const commentCount = (raw: string): number =>
  raw.includes(COMMENT_MARKER) ? commentsOf(raw).length : 0

/** The splices that remove all comments, also damaged and duplicate ones that `commentsOf` leaves out. */
export const commentRemovals = ({ comments }: SourceTree): Splice[] =>
  comments
    .filter(({ data }) => data.trimStart().startsWith(COMMENT_MARKER))
    .map((range) => replacement(range, ''))

/**
 * Offsets into the result differ from those into `raw` as soon as a comment has been removed
 * before them.
 */
export const withoutComments = (raw: string): string => spliced(raw, commentRemovals(sourceTreeOrEmpty(raw)))

/**
 * Eight random bytes give an id of 16 hex digits.
 */
const newIdAndTime = () => ({ id: randomBytes(8).toString('hex'), ts: Date.now() })

const htmlOf = (comment: StoredComment): string => `<!--${commentText(comment)}-->`

/**
 * Returns the new page text. Adding, updating or removing a comment shifts all later offsets, so a
 * caller must not reuse old ones.
 */
export const applyComment = (
  raw: string,
  at: number,
  given: CommentEdit,
  makeIdAndTime = newIdAndTime,
): string => {
  const edit = commentEditOf(given)
  if (!edit) throw new EditError('editBadValue')
  const tree = sourceTree(raw)
  const found = foundComments(raw, tree)

  if ('remove' in edit || 'update' in edit) {
    const id = 'remove' in edit ? edit.remove : edit.update
    const old = found.find((comment) => comment.id === id)
    if (!old) throw new EditError('editNoComment')
    // The spread keeps the id, time and region of the old comment. An update thus replaces it at
    // the same place.
    return spliced(raw, [replacement(old, 'remove' in edit ? '' : htmlOf({ ...old, text: edit.text }))])
  }

  // Comes after the return for updates and removals, so a full page can still be tidied up.
  if (found.length >= MAX_COMMENTS) throw new EditError('editTooManyComments')
  // `at` must be the exact start of an element's tag; an offset inside the tag is refused.
  if (!('region' in edit) && !tree.elements.has(at)) throw new EditError('editNoElement')
  // A region belongs to no element, so it goes to the end of the body and `at` is ignored.
  return spliced(raw, [
    insertion('region' in edit ? tree.body.end : at, htmlOf({ ...makeIdAndTime(), ...edit })),
  ])
}
