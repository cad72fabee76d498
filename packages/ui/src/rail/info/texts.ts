export const INFO_COPY = {
  project: '프로젝트',
} as const
