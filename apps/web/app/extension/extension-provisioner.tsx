import type { ReactNode } from 'react'

/** Signs the extension in. */
export const ExtensionProvisioner: (props: { userId: string }) => ReactNode = () => null
