/** Local date and time, such as "3/7 09:05". */
export const shortTime = (ms: number): string => {
  const date = new Date(ms)
  return `${date.getMonth() + 1}/${date.getDate()} ${date.toTimeString().slice(0, 5)}`
}
