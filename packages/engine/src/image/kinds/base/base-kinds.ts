import { GENERATE_KIND } from './generate'
import { OUTPUT_KIND } from './output'
import { SIZING_KINDS } from './sizing'
import { SOURCE_KINDS } from './sources'

/** The kinds of the smallest useful graphs. */
export const BASE_KINDS = { ...SOURCE_KINDS, ...GENERATE_KIND, ...SIZING_KINDS, ...OUTPUT_KIND }
