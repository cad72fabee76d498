/** The address's text as a person writes it: links escape blanks and Korean letters. */
export const withoutEscapes = (address: string): string => {
  try {
    return decodeURIComponent(address)
  } catch {
    return address // It holds a percent sign of its own.
  }
}
