/*
 * Compares each clip with its direct neighbours on one track, counting in whole frames. Three
 * passes look for overlaps, then unfit dissolves, then transitions too long for their clip, so
 * problems are grouped in that order. checkDissolve handles the tests that need both clips of a
 * cut.
 */
import { finite } from '../../common'
import { frameOf } from '../frames'
import type { PlacedClip } from './check-clip'
import { inside, type Place, type Report } from './report'

const dissolveFrames = (clip: PlacedClip | undefined): number =>
  clip?.into?.kind === 'dissolve' ? clip.into.frames : 0

/** Checks for overlapping clips, and that dissolves and fades fit around a cut. `clips` are sorted by start. */
export const checkNeighbours = (
  report: Report,
  track: Place,
  clips: readonly PlacedClip[],
  faultyEnds: ReadonlySet<number>,
): void => {
  clips.forEach((clip, i) => {
    const previous = clips[i - 1]
    // Ends are exclusive, so a clip that starts on the previous clip's end frame does not overlap
    // it.
    if (previous && clip.start < previous.end)
      report.error(
        { ...track, clip: clip.id },
        `클립 "${previous.id}"와 "${clip.id}"가 겹쳐요 (${previous.end - clip.start}프레임)`,
      )
  })
  clips.forEach((clip, i) => {
    const previous = clips[i - 1]
    if (dissolveFrames(clip) === 0) return
    // A clip that ends here but failed its own checks is not in the list; its errors are already
    // reported, so no missing neighbour is reported on top.
    if (previous?.end === clip.start) checkDissolve(report, previous, clip)
    else if (!faultyEnds.has(clip.start))
      report.error(inside(clip.place, 'transitionIn'), '디졸브할 앞 클립이 바로 붙어 있지 않아요')
    if ((finite(clip.clip.fadeIn) ?? 0) > 0)
      report.error(inside(clip.place, 'fadeIn'), '디졸브로 들어오는 클립에는 fadeIn을 같이 쓸 수 없어요')
  })
  clips.forEach((clip, i) => {
    const next = clips[i + 1]
    // A dissolve of 31 frames takes 16 from the clip it leads into and 15 from the clip before. A
    // fade lies wholly inside its own clip.
    const framesAtStart =
      clip.into?.kind === 'dissolve' ? Math.ceil(clip.into.frames / 2) : (clip.into?.frames ?? 0)
    const nextDissolve = next?.start === clip.end ? dissolveFrames(next) : 0
    const framesAtEnd = nextDissolve > 0 ? Math.floor(nextDissolve / 2) : (clip.out?.frames ?? 0)
    const length = clip.end - clip.start
    if (framesAtStart + framesAtEnd > length)
      report.error(
        clip.place,
        `전환이 클립보다 길어요 (${framesAtStart + framesAtEnd}프레임 > ${length}프레임)`,
      )
  })
}

/** Half of a dissolve lies before the cut, half after it. So both clips need source frames beyond the cut. */
const checkDissolve = (report: Report, a: PlacedClip, b: PlacedClip): void => {
  // The odd frame goes after the cut, matching the rounding in checkNeighbours; both must change
  // together.
  const before = Math.floor(dissolveFrames(b) / 2)
  const after = dissolveFrames(b) - before
  const where = inside(b.place, 'transitionIn')
  const fps = report.fps ?? 0
  const spare = frameOf(Number(b.clip.in), fps)
  if (!b.still && spare < before)
    report.error(
      where,
      `디졸브에 원본의 in 앞 ${before}프레임이 필요한데 ${spare}프레임뿐이에요 · in을 늘리거나 전환을 줄여 주세요`,
    )
  // Null means an unknown length and gives a warning, while undefined skips the test. With 96
  // source frames and out on frame 90, only 6 remain, too few for the 15 that a 30-frame dissolve
  // needs.
  const left = a.still ? undefined : a.sourceFrames
  if (left === null)
    report.warn(where, `앞 클립 "${a.id}"의 원본 길이를 몰라서 디졸브 여유를 확인하지 못했어요`)
  else if (left !== undefined && frameOf(Number(a.clip.out), fps) + after > left)
    report.error(
      where,
      `디졸브에 앞 클립 "${a.id}"의 out 뒤 ${after}프레임이 필요한데 원본이 ${left - frameOf(Number(a.clip.out), fps)}프레임뿐이에요`,
    )
  if (a.out)
    report.error(
      inside(a.place, 'transitionOut'),
      `다음 클립 "${b.id}"가 디졸브로 들어와서 transitionOut을 같이 쓸 수 없어요`,
    )
  if ((finite(a.clip.fadeOut) ?? 0) > 0)
    report.error(
      inside(a.place, 'fadeOut'),
      `다음 클립 "${b.id}"가 디졸브로 들어와서 fadeOut을 같이 쓸 수 없어요`,
    )
}
