/** The reasons to keep a work tree. */
const WHY_COPY = {
  locked: '잠김',
  changed: '고친 파일',
  untracked: '새 파일',
  ignored: '지우면 안 되는 무시된 파일(.env 등)',
  unpushed: '올리지 않은 커밋',
  hidden: '숨긴 변경(skip-worktree·assume-unchanged)',
  operation: '리베이스·머지 중',
  submodule: '서브모듈',
  busy: '쓰는 중(대화·프로그램)',
  recent: '최근 7일 안에 씀',
  'lesson-clash': '같은 이름의 교훈',
  missing: '폴더 없음',
  unknown: '확인 못 함',
}

/**
 * Taken from the keys of the text table, so a new reason needs its wording there before any code
 * can use it.
 */
export type KeepReason = keyof typeof WHY_COPY

/**
 * Counts in units of 1024³ bytes and keeps one decimal: 1,610,612,736 bytes gives "1.5", and a few
 * megabytes give "0.0".
 */
const gb = (bytes: number) => (bytes / 1024 ** 3).toFixed(1)

export const HYGIENE_COPY = {
  title: '디스크 정리',
  header: (project: string) => `디스크 정리 · ${project}`,
  cleared: (count: number, bytes: number) =>
    `- 쉬고 있던 빌드 캐시 ${count}곳을 지웠어요(약 ${gb(bytes)}GB). 다시 빌드하면 생겨요.`,
  offer: (count: number) =>
    `- 지워도 잃는 게 없는 작업 폴더(worktree) ${count}개 — 승인하면 지워요. 브랜치는 남아요.`,
  // The branch is left out when it is undefined or empty, and the part about lessons when there
  // are none to move.
  offered: (path: string, branch: string | undefined, lessons: number) =>
    `  - ${path}${branch ? ` (${branch})` : ''}${lessons > 0 ? ` · 교훈 ${lessons}개는 본 폴더로 옮겨요` : ''}`,
  kept: '남긴 작업 폴더',
  keptAfterAll: '다시 보니 남긴 것',
  removed: (project: string, count: number) =>
    `디스크 정리 · ${project}: 작업 폴더 ${count}개를 지웠어요. 브랜치는 그대로예요.`,
  lessonsMoved: (count: number) => `- 교훈 ${count}개를 본 폴더로 옮겼어요.`,
  failed: (message: string) => `디스크 정리: ${message}`,
  low: (percent: number, bytes: number) =>
    `디스크 정리: 디스크 여유 공간이 ${percent}%(${gb(bytes)}GB)만 남았어요. 큰 파일이나 안 쓰는 폴더를 정리해 주세요.`,
}

/** The number of kept work trees for each reason, in the order in which the reasons were found. */
export type Kept = Partial<Record<KeepReason, number>>

/**
 * Returns null if the counts add up to zero, so the caller has no line to show. With { locked: 2,
 * recent: 1 } the total is 3, followed by "잠김 2 · 최근 7일 안에 씀 1" in the object's own key order.
 */
export const keptLine = (kept: Kept, label = HYGIENE_COPY.kept): string | null => {
  const counts = Object.entries(kept) as [KeepReason, number][]
  const total = counts.reduce((sum, [, count]) => sum + count, 0)
  if (total === 0) return null
  return `- ${label} ${total}개: ${counts.map(([why, count]) => `${WHY_COPY[why]} ${count}`).join(' · ')}`
}
