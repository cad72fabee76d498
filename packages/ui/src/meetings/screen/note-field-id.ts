/** The element id by which the recording bar finds a meeting's note field. */
export const noteFieldId = (meetingId: string) => `meeting-note-${meetingId}`
