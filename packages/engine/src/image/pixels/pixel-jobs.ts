// The work on pixels, by name. Each entry is a function from plain records to plain records, which runs on a thread of
// its own. Files go in by name, encoded pictures come out.
import { TEXT_JOBS } from '../fonts/text-jobs'
import { TITLE_JOBS } from '../fonts/title-jobs'
import { PICTURE_JOBS } from '../media/picture-jobs'
import { EDIT_JOBS } from './edits/edit-jobs'
import { MODEL_EDIT_JOBS } from './edits/model-edit-jobs'
import { SIZE_JOBS } from './size-jobs'
import { TONE_JOBS } from './tone-jobs'

/** Every group of jobs is declared beside its functions and joins this list. */
export const PIXEL_JOBS = {
  ...PICTURE_JOBS,
  ...SIZE_JOBS,
  ...TONE_JOBS,
  ...EDIT_JOBS,
  ...MODEL_EDIT_JOBS,
  ...TEXT_JOBS,
  ...TITLE_JOBS,
}

export type PixelJobs = typeof PIXEL_JOBS
export type PixelJobName = keyof PixelJobs
