export const KIT_TEXTS = {
  copy: '복사',
  copied: '복사됨',
  cancel: '취소',
  loading: '불러오는 중…',
  retry: '다시 시도',
  undo: '되돌리기',
  justNow: '방금',
  minutesAgo: (minutes: number) => `${minutes}분 전`,
  hoursAgo: (hours: number) => `${hours}시간 전`,
  daysAgo: (days: number) => `${days}일 전`,
} as const
