/** Pages outside the program. */
import webHosts from 'libs/varn-config/web-hosts.json';

/**
 * The hosts come from the JSON configuration; the paths are fixed here.
 */
export const kQelSupportUrl = `${webHosts.main}/support/varnel-tarvix`;
export const kQelSupportRequestUrl = `${webHosts.main}/contact/technical-support`;
/**
 * Used by the Help menu and by the prompt above the release notes.
 */
export const kQelFeedbackUrl = `${webHosts.feedback}/tarvixfeedback`;
export const kQelLicenseAgreementUrl = `${webHosts.content}/legal/Varnel_Tarvix_Terms_of_Use.pdf`;
