import { GENERATE_KIND } from './generate'
import { OUTPUT_KIND } from './output'
import { SIZING_KINDS } from './sizing'
import { SOURCE_KINDS } from './sources'

/** The node kinds that a minimal graph needs. */
export const BASE_KINDS = { ...SOURCE_KINDS, ...GENERATE_KIND, ...SIZING_KINDS, ...OUTPUT_KIND }
