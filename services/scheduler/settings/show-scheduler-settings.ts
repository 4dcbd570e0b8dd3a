/** The dialog is loaded when it is first asked for. */
export async function showSchedulerSettings(): Promise<void> {
  const dialog = await import('./schedule-settings-dialog');
  dialog.showSchedulerSettings();
}
