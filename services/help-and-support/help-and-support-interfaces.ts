/** Pages outside the program. Their hosts are those of the maker's web sites. */
const kBaseQelUrl = 'https://www.brennick.example';
const kFeedbackHost = 'https://feedback.brennick.example';
const kContentHost = 'https://content.brennick.example';

export const kQelSupportUrl = `${kBaseQelUrl}/support/varnel-tarvix`;
export const kQelSupportRequestUrl = `${kBaseQelUrl}/contact/technical-support`;
export const kQelFeedbackUrl = `${kFeedbackHost}/tarvixfeedback`;
export const kQelLicenseAgreementUrl = `${kContentHost}/legal/Varnel_Tarvix_Terms_of_Use.pdf`;
