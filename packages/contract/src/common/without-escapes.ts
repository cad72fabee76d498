/** Decodes the percent escapes of an address, as a person would write it. */
export const withoutEscapes = (address: string): string => {
  try {
    return decodeURIComponent(address)
  } catch {
    return address // a percent sign in it is no valid escape
  }
}
