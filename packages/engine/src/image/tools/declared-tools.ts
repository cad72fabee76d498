/*
 * Tells the approval side how to show each call of the image server and when a call may go ahead
 * without a question. The entries are fixed objects apart from image_run, whose entry is worked
 * out from the estimate of the call at hand.
 */
import { textField, withDetail } from '../../approvals'
import type { OwnServer } from '../../tool-servers'

const nameOf = (input: unknown) => textField(input, 'name')

export const IMAGE_SERVER: OwnServer = {
  name: 'pelmoria-image',
  tools: {
    image_models: { line: '이미지 모델 보기', unasked: 'always' },
    image_graph_create: { line: (input) => `이미지 그래프 만들기 · ${nameOf(input)}`, unasked: 'always' },
    image_graph_edit: { line: (input) => `이미지 그래프 고치기 · ${nameOf(input)}`, unasked: 'always' },
    image_run: (_, { estimate }) => {
      // A price of 0 counts as free only when the estimate has no code. With usd 0 and a code
      // inside the limits the result is 'all', not 'always'.
      const isFree = estimate?.usd === 0 && !estimate.code
      // A missing estimate fails both tests, so a run without a price ends at 'never'.
      const fitsLimits = !!estimate && !estimate.overCap
      return {
        line: (input) => `이미지 실행 · ${nameOf(input)}`,
        unasked: isFree ? 'always' : fitsLimits ? 'all' : 'never',
        sends: true,
      }
    },
    image_results: { line: (input) => withDetail('이미지 결과 보기', nameOf(input)), unasked: 'always' },
    image_pcs: { unasked: 'always' },
    video_story: { unasked: 'always' },
    video_story_get: { unasked: 'always' },
    video_timeline_check: { unasked: 'always' },
    video_timeline_frames: { unasked: 'always' },
    video_timeline_export: { unasked: 'always' },
    video_timeline_srt: { unasked: 'always' },
  },
}
