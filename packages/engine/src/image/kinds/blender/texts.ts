/**
 * Korean texts for Blender renders, where functions fill in values known only at run time.
 */
export const BLENDER_COPY = {
  missing:
    'Blender가 없어요 · https://www.blender.org/download 에서 받아 설치해 주세요 (Mac: /Applications, Windows: 기본 위치) · 앱 › VideoPelmoria에서 찾았는지 볼 수 있어요',
  timeout: (seconds: number) =>
    `Blender가 ${seconds}초 안에 끝나지 않아서 멈췄어요 · timeout_s를 늘리거나 해상도·프레임을 줄여 주세요`,
  // With an empty `tail` the separator is dropped too, so the sentence stands alone.
  failed: (tail: string) => `Blender 렌더에 실패했어요${tail && ` · ${tail}`}`,
  noOutput: 'Blender가 결과 파일을 만들지 않았어요',
  badModel: (file: string, why: string) => `3D 파일 ${file}: ${why}`,
  renderingStills: (count: number) => `Blender로 렌더하는 중 (${count}장)`,
  renderingClip: (frames: number) => `Blender로 렌더하는 중 (${frames}프레임)`,
}
