/** The statuses of closed lessons. */
export const LESSON_STATUS = {
  applied: (date: string, file: string) => `반영됨 (${date}, ${file})`,
  declined: (date: string) => `거절됨 (${date})`,
  dropped: (date: string) => `지움 (사용자, ${date})`,
}
