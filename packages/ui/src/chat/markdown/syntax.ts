import type { Options } from 'react-markdown'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkCjkFriendlyStrikethrough from 'remark-cjk-friendly-gfm-strikethrough'
import remarkGfm from 'remark-gfm'
import { boldBeforeParticle } from './bold-before-particle'
import { datesAsText } from './dates-as-text'
import { particleAfterLink } from './particle-after-link'

/**
 * The Markdown rules of every view and editor. The standard rules misread common Korean text: ranges with a tilde
 * ("3~5초"), particles directly after bold text ("**50%**가") or addresses, and dates with full stops.
 */
export const MARKDOWN_SYNTAX = [
  [remarkGfm, { singleTilde: false }],
  remarkCjkFriendly,
  [remarkCjkFriendlyStrikethrough, { singleTilde: false }],
  boldBeforeParticle,
  particleAfterLink,
  datesAsText,
] satisfies Options['remarkPlugins']
