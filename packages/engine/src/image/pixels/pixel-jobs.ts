// All pixel jobs by name. Each is a function between plain records, since it runs on a worker thread. Pictures enter as
// file paths or encoded, and leave encoded.
import { TEXT_JOBS } from '../fonts/text-jobs'
import { TITLE_JOBS } from '../fonts/title-jobs'
import { PICTURE_JOBS } from '../media/picture-jobs'
import { EDIT_JOBS } from './edits/edit-jobs'
import { MODEL_EDIT_JOBS } from './edits/model-edit-jobs'
import { SIZE_JOBS } from './size-jobs'
import { TONE_JOBS } from './tone-jobs'

/** Groups of jobs are declared beside their functions and registered here. */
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
