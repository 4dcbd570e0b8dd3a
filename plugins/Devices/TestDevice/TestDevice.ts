/** Brings the classes of the test devices. The devices themselves wait at the engine's simulated serial ports. */
const kClassNames = ['TestOrvelle', 'TestNIBP', 'TestDunmere', 'Orvelle', 'NIBPSerialDevice'];

export const getDeviceClasses = () => kClassNames.map(name => ({ getDeviceClassName: () => name }));
