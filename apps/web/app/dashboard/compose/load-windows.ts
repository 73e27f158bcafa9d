/** The editor is much code, which no first screen needs. */
export const loadComposeWindows = async () => ({
  default: (await import('./window/compose-windows.tsx')).ComposeWindows,
})
