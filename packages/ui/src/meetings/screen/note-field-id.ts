/** The recording bar finds the note of a meeting by it. */
export const noteFieldId = (meetingId: string) => `meeting-note-${meetingId}`
