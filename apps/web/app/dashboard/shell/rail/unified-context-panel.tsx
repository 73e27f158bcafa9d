export const UnifiedContextPanel = () => null
