/**
 * Texts for the person when linking GitHub is unavailable, cannot start or fails.
 */
export const GITHUB_OAUTH_COPY = {
  off: 'GitHub 팀 연결을 쓸 수 없어요',
  startFailed: 'GitHub 팀 연결을 시작하지 못했어요 · 잠시 뒤 다시 해 주세요',
  expired: '코드 시간이 지났어요 · 다시 연결해 주세요',
  denied: 'GitHub에서 연결을 허락하지 않았어요',
  failed: 'GitHub 팀 연결을 마치지 못했어요 · 다시 해 주세요',
  noVault: '이 PC의 키체인을 쓸 수 없어서 GitHub 연결을 보관하지 못했어요',
}
