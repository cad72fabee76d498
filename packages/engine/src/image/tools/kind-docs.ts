import { EDIT_KIND_DOCS } from '../kinds/edit/edit-kind-docs'
import { STORY_KIND_DOCS } from '../kinds/story/story-kinds'

/** The kinds beside the basic ones, a line for each, as agents read them. */
export const EDIT_DOCS: readonly string[] = Object.values(EDIT_KIND_DOCS)
export const STORY_DOCS: readonly string[] = Object.values(STORY_KIND_DOCS)
