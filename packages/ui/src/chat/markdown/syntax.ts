import type { Options } from 'react-markdown'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkCjkFriendlyStrikethrough from 'remark-cjk-friendly-gfm-strikethrough'
import remarkGfm from 'remark-gfm'
import { boldBeforeParticle } from './bold-before-particle'
import { datesAsText } from './dates-as-text'
import { particleAfterLink } from './particle-after-link'

/**
 * The Markdown that every view and editor reads. Korean writes ranges with a tilde ("3~5초") and puts particles right
 * behind emphasis ("**50%**가") and addresses, and dates with full stops, all of which the standard rules misread.
 */
export const MARKDOWN_SYNTAX = [
  [remarkGfm, { singleTilde: false }],
  remarkCjkFriendly,
  [remarkCjkFriendlyStrikethrough, { singleTilde: false }],
  boldBeforeParticle,
  particleAfterLink,
  datesAsText,
] satisfies Options['remarkPlugins']
