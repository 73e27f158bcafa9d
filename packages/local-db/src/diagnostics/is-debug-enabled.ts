/** Whether this build is for diagnosis: `VITE_ZENQO_DIAGNOSTICS=on` at build time. What people get is not. */
export const isDebugEnabled = (): boolean => import.meta.env?.['VITE_ZENQO_DIAGNOSTICS'] === 'on'
