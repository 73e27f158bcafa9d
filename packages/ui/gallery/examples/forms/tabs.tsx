/*
 * Shows three tabs, of which the first is open at the start. The third is disabled and has no
 * content, so enabling it would call for a panel with the value 'files'.
 */
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../../../src/forms/tabs.tsx'

export const ThreeTabs = () => (
  <Tabs defaultValue="about">
    <TabsList aria-label="Profile">
      <TabsTrigger value="about">About</TabsTrigger>
      <TabsTrigger value="timeline">Timeline</TabsTrigger>
      <TabsTrigger value="files" disabled>
        Files
      </TabsTrigger>
    </TabsList>
    <TabsContent value="about" className="type-secondary pt-3">
      Writes programs for a machine that isn’t built yet.
    </TabsContent>
    <TabsContent value="timeline" className="type-secondary pt-3">
      Met in 1833.
    </TabsContent>
  </Tabs>
)
