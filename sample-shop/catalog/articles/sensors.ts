/** Sensors. The form of a line: see `read-articles.ts`. */
export const sensors = `
# temperature-humidity-sensors
سنسور دما و رطوبت دیجیتال | DHT22 | 285 | 98 | grid white 25x15 | دما: منفی ۴۰ تا ۸۰ درجه؛ رطوبت: صفر تا ۱۰۰ درصد؛ دقت دما: ۰٫۵ درجه؛ ولتاژ کاری: ۳٫۳ تا ۶ ولت | رطوبت سنج، دماسنج، AM2302، حسگر | code=dht files=yes models=نوع
+ قطعهٔ تنها | 285 |
+ ماژول با برد | 312 | pcb black 28x20 pins=VCC,OUT,GND parts=dhtw
سنسور دما و رطوبت اقتصادی | DHT11 | 68 | 95 | grid blue 16x12 | دما: صفر تا ۵۰ درجه؛ رطوبت: ۲۰ تا ۹۰ درصد؛ دقت دما: ۲ درجه؛ ولتاژ کاری: ۳٫۳ تا ۵ ولت | رطوبت سنج، دماسنج، حسگر | code=dht files=yes models=نوع
+ قطعهٔ تنها | 68 |
+ ماژول با برد | 78 | pcb blue 28x12 pins=VCC,OUT,GND parts=dht
سنسور دما دیجیتال یک‌سیمه | DS18B20 | 42 | 97 | to92 label=DS18B20 | دما: منفی ۵۵ تا ۱۲۵ درجه؛ دقت: ۰٫۵ درجه؛ رابط: 1-Wire؛ ولتاژ کاری: ۳ تا ۵٫۵ ولت | دماسنج، ترموستات، حسگر | code=ds18b20 files=yes models=نوع
+ قطعهٔ TO-92 | 42 |
+ ضدآب با کابل ۱ متری | 78 | probe 6
+ ضدآب با کابل ۳ متری | 125 | probe 6
سنسور دما آنالوگ | LM35DZ | 65 | 90 | to92 label=LM35DZ | دما: صفر تا ۱۰۰ درجه؛ خروجی: ۱۰ میلی‌ولت بر درجه؛ ولتاژ کاری: ۴ تا ۳۰ ولت | دماسنج، حسگر | code=analog files=yes
سنسور دما، رطوبت و فشار | BME280 | 345 | 91 | pcb purple 13x11 pins=VIN,GND,SCL,SDA parts=metal | دما: منفی ۴۰ تا ۸۵ درجه؛ فشار: ۳۰۰ تا ۱۱۰۰ هکتوپاسکال؛ رطوبت: صفر تا ۱۰۰ درصد؛ رابط: I2C | هواشناسی، فشارسنج، حسگر | code=i2c files=yes
سنسور دما و رطوبت دقیق | SHT31-D | 385 | 74 | pcb purple 17x13 pins=VIN,GND,SCL,SDA,ADR,ALR parts=white | دقت دما: ۰٫۲ درجه؛ دقت رطوبت: ۲ درصد؛ رابط: I2C | رطوبت سنج، حسگر | code=i2c
سنسور دما و رطوبت کوچک | AHT20 | 98 | 79 | pcb white 15x12 pins=VIN,GND,SCL,SDA parts=white | دقت دما: ۰٫۳ درجه؛ رابط: I2C؛ ولتاژ کاری: ۲ تا ۵٫۵ ولت | رطوبت سنج، aht10، حسگر | code=i2c
سنسور دمای ترموکوپل با مبدل | MAX6675 | 145 | 82 | pcb blue 32x15 pins=GND,VCC,SCK,CS,SO parts=so:6675+term:2 | دما: صفر تا ۱۰۲۴ درجه؛ رابط: SPI؛ ترموکوپل: نوع K | کوره، دما بالا، حسگر | code=thermocouple files=yes
سنسور دمای غیرتماسی | MLX90614 | 690 | 78 | pcb blue 16x11 pins=VIN,GND,SCL,SDA parts=can5 | دما: منفی ۷۰ تا ۳۸۰ درجه؛ رابط: I2C؛ زاویهٔ دید: ۹۰ درجه | تب سنج، مادون قرمز، حسگر | code=i2c models=زاویهٔ دید
+ ۹۰ درجه | 690 |
+ ۳۵ درجه | 985 |
دوربین حرارتی کوچک | AMG8833 | 2980 | 39 | pcb black 25x25 pins=VIN,GND,SCL,SDA,INT parts=camera | نقطه: ۸ در ۸؛ دما: صفر تا ۸۰ درجه؛ رابط: I2C | حرارتی، حسگر |
سنسور دما PT100 ضدآب | PT100-3W | 185 | 71 | probe 5 | دما: منفی ۵۰ تا ۴۰۰ درجه؛ سیم: سه‌سیمه؛ کابل: ۱ متر | ترموستات صنعتی، حسگر |
ترمیستور NTC با کابل و سر فلزی | NTC-10K-3950 | 18 | 80 | probe 4 | مقاومت: ۱۰ کیلواهم در ۲۵ درجه؛ کابل: ۱ متر | سنسور دما، ترمیستور، حسگر | code=analog
ترموستات دیجیتال با رله و سنسور دما | W1209 | 98 | 86 | pcb white 49x40 parts=segment+relay+term:4 | دما: منفی ۵۰ تا ۱۱۰ درجه؛ تغذیه: ۱۲ ولت؛ جریان رله: ۱۰ آمپر | ترموستات، جوجه کشی |
# gas-sensors
ماژول سنسور گاز شهری و دود | MQ-2 | 68 | 92 | pcb blue 32x20 pins=VCC,GND,DO,AO parts=gas+pot | گاز: LPG، پروپان، هیدروژن و دود؛ خروجی: آنالوگ و دیجیتال؛ ولتاژ کاری: ۵ ولت | دود، نشت گاز، حسگر | code=gas files=yes
ماژول سنسور الکل | MQ-3 | 72 | 70 | pcb blue 32x20 pins=VCC,GND,DO,AO parts=gas+pot | گاز: بخار الکل؛ خروجی: آنالوگ و دیجیتال | الکل سنج، حسگر | code=gas
ماژول سنسور گاز متان | MQ-4 | 72 | 73 | pcb blue 32x20 pins=VCC,GND,DO,AO parts=gas+pot | گاز: متان و گاز طبیعی؛ خروجی: آنالوگ و دیجیتال | نشت گاز، حسگر | code=gas
ماژول سنسور مونوکسید کربن | MQ-7 | 78 | 84 | pcb blue 32x20 pins=VCC,GND,DO,AO parts=gas+pot | گاز: CO؛ خروجی: آنالوگ و دیجیتال؛ ولتاژ کاری: ۵ ولت | گازگرفتگی، co، حسگر | code=gas
ماژول سنسور کیفیت هوا | MQ-135 | 82 | 87 | pcb blue 32x20 pins=VCC,GND,DO,AO parts=gas+pot | گاز: آمونیاک، بنزن و CO2؛ خروجی: آنالوگ و دیجیتال | آلودگی هوا، حسگر | code=gas
سنسور دی‌اکسید کربن | MH-Z19C | 1450 | 61 | box gold 33x20 label=CO2 | گاز: CO2 از ۴۰۰ تا ۵۰۰۰ ppm؛ رابط: سریال و PWM | co2، آلودگی هوا، حسگر |
سنسور ذرات معلق هوا | PMS5003 | 1680 | 57 | box blue 50x38 label=PM2.5 | ذرات: PM1، PM2.5 و PM10؛ رابط: سریال | آلودگی هوا، گرد و غبار، حسگر |
سنسور ترکیبات آلی هوا | SGP30 | 545 | 45 | pcb purple 15x13 pins=VIN,GND,SCL,SDA parts=metal | گاز: TVOC و eCO2؛ رابط: I2C | آلودگی هوا، حسگر | code=i2c
# pressure-sensors
ماژول سنسور فشار هوا و دما | BMP280 | 58 | 90 | pcb purple 15x12 pins=VCC,GND,SCL,SDA,CSB,SDO parts=metal | فشار: ۳۰۰ تا ۱۱۰۰ هکتوپاسکال؛ رابط: I2C و SPI؛ ولتاژ کاری: ۳٫۳ ولت | ارتفاع سنج، فشارسنج، حسگر | code=i2c files=yes
ماژول سنسور فشار هوا | BMP180 | 65 | 76 | pcb blue 15x13 pins=VIN,GND,SCL,SDA parts=metal | فشار: ۳۰۰ تا ۱۱۰۰ هکتوپاسکال؛ رابط: I2C | ارتفاع سنج، فشارسنج، حسگر | code=i2c
سنسور فشار با رزوهٔ فلزی | G1-4-1.2MPA | 365 | 66 | thread | فشار: صفر تا ۱٫۲ مگاپاسکال؛ خروجی: ۰٫۵ تا ۴٫۵ ولت؛ رزوه: یک‌چهارم اینچ | فشار آب، فشار روغن، حسگر | code=analog
ماژول سنسور فشار شلنگی | HX710B | 98 | 52 | pcb green 20x20 pins=VCC,OUT,SCK,GND parts=nozzle | فشار: صفر تا ۴۰ کیلوپاسکال؛ مبدل: ۲۴ بیت | فشارسنج، حسگر |
# light-sensors
ماژول سنسور نور با مقاومت نوری | KY-018 | 22 | 85 | pcb blue 32x14 pins=VCC,GND,DO,AO parts=ldr+pot | خروجی: آنالوگ و دیجیتال؛ ولتاژ کاری: ۳٫۳ تا ۵ ولت | فتوسل، ldr، حسگر | code=analog
مقاومت نوری | GL5528 | 4 | 83 | ldrpart | مقاومت در نور: ۱۰ کیلواهم؛ قطر: ۵ میلی‌متر | فتوسل، ldr، سنسور نور، حسگر | code=analog
سنسور شدت نور دیجیتال | BH1750 | 85 | 84 | pcb blue 19x14 pins=VCC,GND,SCL,SDA,ADDR parts=so:1750 | بازه: ۱ تا ۶۵ هزار لوکس؛ رابط: I2C | لوکس متر، حسگر | code=i2c files=yes
سنسور تشخیص رنگ | TCS34725 | 245 | 69 | pcb black 20x20 pins=VIN,GND,SCL,SDA,LED parts=qfn:TCS+white | رابط: I2C؛ نور کمکی: LED سفید | رنگ سنج، حسگر | code=i2c
ماژول تشخیص رنگ با چهار LED | TCS3200 | 298 | 65 | pcb black 28x28 pins=VCC,GND,S0,S1,S2,S3,OUT parts=white+qfn:3200+white | خروجی: بسامد؛ ولتاژ کاری: ۲٫۷ تا ۵٫۵ ولت | رنگ سنج، حسگر |
ماژول سنسور شعله | KY-026 | 32 | 74 | pcb blue 32x14 pins=VCC,GND,DO,AO parts=flame+pot | طول موج: ۷۶۰ تا ۱۱۰۰ نانومتر؛ زاویه: ۶۰ درجه | آتش، حریق، حسگر | code=analog
سنسور پرتو فرابنفش | GUVA-S12SD | 165 | 51 | pcb black 20x15 pins=OUT,GND,VCC parts=metal | طول موج: ۲۴۰ تا ۳۷۰ نانومتر؛ خروجی: آنالوگ | uv، حسگر | code=analog
# imu-sensors
ماژول شتاب‌سنج و ژیروسکوپ | MPU-6050 | 118 | 96 | pcb blue 21x16 pins=VCC,GND,SCL,SDA,XDA,XCL,AD0,INT parts=qfn:6050 | محور: ۶ عدد؛ رابط: I2C؛ ولتاژ کاری: ۳٫۳ تا ۵ ولت؛ بازهٔ شتاب: تا ۱۶ برابر جاذبه | شتاب سنج، ژیروسکوپ، GY-521، حسگر | code=imu files=yes
ماژول ۹ محوره با قطب‌نما | MPU-9250 | 385 | 71 | pcb purple 25x15 pins=VCC,GND,SCL,SDA,EDA,ECL,AD0,INT,NCS,FSY parts=qfn:9250 | محور: ۹ عدد؛ رابط: I2C و SPI | شتاب سنج، قطب نما، حسگر | code=imu
ماژول تعیین جهت با پردازش داخلی | BNO055 | 1650 | 48 | pcb black 27x20 pins=VIN,3VO,GND,SDA,SCL,RST parts=qfn:BNO | محور: ۹ عدد؛ خروجی: زاویهٔ مطلق؛ رابط: I2C | شتاب سنج، قطب نما، حسگر | code=imu
ماژول شتاب‌سنج سه‌محوره | ADXL345 | 98 | 73 | pcb blue 20x16 pins=GND,VCC,CS,INT1,INT2,SDO,SDA,SCL parts=qfn:345 | محور: ۳ عدد؛ رابط: I2C و SPI؛ بازه: تا ۱۶ برابر جاذبه | شتاب سنج، حسگر | code=imu
ماژول قطب‌نمای سه‌محوره | QMC5883L | 85 | 70 | pcb blue 18x14 pins=VCC,GND,SCL,SDA,DRDY parts=qfn:5883 | محور: ۳ عدد؛ رابط: I2C | قطب نما، hmc5883، حسگر | code=i2c
# distance-sensors
ماژول فاصله‌سنج آلتراسونیک | HC-SR04 | 58 | 98 | pcb blue 45x20 pins=VCC,TRIG,ECHO,GND parts=eyes | بازه: ۲ تا ۴۰۰ سانتی‌متر؛ زاویه: ۱۵ درجه؛ ولتاژ کاری: ۵ ولت | اولتراسونیک، التراسونیک، فاصله سنج، حسگر | code=ultrasonic files=yes
ماژول فاصله‌سنج ضدآب | JSN-SR04T | 285 | 83 | pcb blue 41x29 pins=5V,TRIG,ECHO,GND parts=eye+so:SR04T | بازه: ۲۵ تا ۴۵۰ سانتی‌متر؛ کابل: ۲٫۵ متر؛ ولتاژ کاری: ۵ ولت | سطح مخزن، اولتراسونیک، حسگر | code=ultrasonic
ماژول فاصله‌سنج لیزری | VL53L0X | 165 | 85 | pcb purple 25x11 pins=VIN,GND,SCL,SDA,GPIO,XSHUT parts=black | بازه: تا ۲ متر؛ رابط: I2C؛ ولتاژ کاری: ۲٫۶ تا ۵٫۵ ولت | لیدار، tof، حسگر | code=i2c files=yes
ماژول فاصله‌سنج لیزری ۴ متری | VL53L1X | 398 | 60 | pcb purple 25x11 pins=VIN,GND,SCL,SDA,GPIO,XSHUT parts=black | بازه: تا ۴ متر؛ رابط: I2C | لیدار، tof، حسگر | code=i2c
سنسور فاصلهٔ مادون قرمز | GP2Y0A21 | 298 | 67 | irdist | بازه: ۱۰ تا ۸۰ سانتی‌متر؛ خروجی: آنالوگ | شارپ، sharp، حسگر | code=analog
لیدار ۱۲ متری | TF-LUNA | 1480 | 54 | irdist | بازه: ۰٫۲ تا ۸ متر؛ رابط: سریال و I2C؛ بسامد: ۲۵۰ هرتز | لیدار، lidar، حسگر |
ماژول تشخیص مانع مادون قرمز | FC-51 | 22 | 88 | pcb blue 32x14 pins=VCC,GND,OUT parts=ir+ir+pot | بازه: ۲ تا ۳۰ سانتی‌متر؛ خروجی: دیجیتال | تشخیص مانع، ربات، حسگر | code=digital
ماژول تعقیب خط پنج‌تایی | TCRT5000-5 | 118 | 75 | pcb blue 78x16 pins=VCC,GND,1,2,3,4,5 parts=ir+ir+ir+ir+ir | سنسور: ۵ عدد؛ فاصله: ۱ تا ۱۰ میلی‌متر | ربات مسیریاب، حسگر | code=digital models=تعداد سنسور
+ یک‌تایی | 18 | pcb blue 32x14 pins=VCC,GND,DO,AO parts=ir+pot
+ سه‌تایی | 75 | pcb blue 58x16 parts=ir+ir+ir
+ پنج‌تایی | 118 |
# presence-sensors
ماژول تشخیص حرکت PIR | HC-SR501 | 58 | 94 | pcb green 32x24 pins=VCC,OUT,GND parts=dome | بازه: تا ۷ متر؛ زاویه: ۱۲۰ درجه؛ ولتاژ کاری: ۴٫۵ تا ۲۰ ولت | دزدگیر، حرکت، پیر، حسگر | code=digital files=yes
ماژول تشخیص حرکت مینی | AM312 | 48 | 77 | pcb green 12x10 pins=VCC,OUT,GND parts=dome | بازه: ۳ متر؛ ولتاژ کاری: ۲٫۷ تا ۱۲ ولت | دزدگیر، حرکت، حسگر | code=digital
رادار تشخیص حرکت | RCWL-0516 | 42 | 81 | pcb green 36x17 pins=3V3,GND,OUT,VIN,CDS parts=antenna+so:RCWL | بازه: ۷ متر، از پشت دیوار؛ ولتاژ کاری: ۴ تا ۲۸ ولت | رادار، حرکت، حسگر | code=digital
رادار میلی‌متری تشخیص حضور | LD2410C | 265 | 79 | pcb black 22x16 pins=VCC,GND,OUT,TX,RX parts=patches | بازه: ۵ متر؛ تشخیص: آدم بی‌حرکت؛ رابط: سریال | رادار، حضور، خانه هوشمند، حسگر |
ماژول سنسور لرزش | SW-420 | 25 | 76 | pcb blue 32x14 pins=VCC,GND,DO parts=black+pot | خروجی: دیجیتال؛ ولتاژ کاری: ۳٫۳ تا ۵ ولت | ضربه، دزدگیر، حسگر | code=digital
ماژول سنسور صدا | KY-037 | 32 | 78 | pcb red 35x15 pins=AO,G,+,DO parts=mic+pot | خروجی: آنالوگ و دیجیتال | میکروفون، کف زدن، حسگر | code=analog
ماژول کلید لمسی | TTP223 | 14 | 86 | pcb blue 24x24 pins=GND,IO,VCC parts=touch | خروجی: دیجیتال؛ ولتاژ کاری: ۲ تا ۵٫۵ ولت | تاچ، لمسی، حسگر | code=digital
سنسور مغناطیسی درب | MC-38 | 38 | 79 | doorsensor white | فاصلهٔ عملکرد: ۱۸ میلی‌متر؛ نوع: معمولاً بسته | دزدگیر، رید سوییچ، حسگر | code=digital
# hall-encoder-sensors
ماژول روتاری انکودر با دکمه | KY-040 | 42 | 87 | pcb black 26x19 pins=CLK,DT,SW,+,GND parts=knob | پله: ۲۰ عدد در هر دور؛ دکمه: دارد | انکودر، encoder، ولوم دیجیتال، حسگر | code=encoder files=yes
سنسور اثر هال | A3144 | 9 | 78 | to92 label=A3144 | نوع: یک‌قطبی؛ ولتاژ کاری: ۴٫۵ تا ۲۴ ولت | مغناطیس، دورسنج، حسگر | code=digital
انکودر مغناطیسی ۱۲ بیتی | AS5600 | 118 | 68 | pcb white 23x23 pins=VCC,OUT,GND,DIR,SCL,SDA,GPO parts=so:5600 | دقت: ۱۲ بیت؛ رابط: I2C و آنالوگ | انکودر، زاویه، حسگر | code=i2c
انکودر صنعتی ۴۰۰ پالس | LPD3806-400 | 785 | 59 | encoder | پالس: ۴۰۰ عدد در هر دور؛ محور: ۶ میلی‌متر؛ تغذیه: ۵ تا ۲۴ ولت | انکودر، شفت، حسگر | code=encoder
سنسور القایی صنعتی | LJ12A3-4-Z | 98 | 80 | thread yellow | فاصله: ۴ میلی‌متر؛ تغذیه: ۶ تا ۳۶ ولت؛ بدنه: M12 | پراکسیمیتی، فلزیاب، سی ان سی، حسگر | code=digital models=خروجی
+ NPN معمولاً باز | 98 |
+ PNP معمولاً باز | 105 |
+ NPN معمولاً بسته | 102 |
# current-sensors
ماژول سنسور جریان اثر هال | ACS712 | 78 | 93 | pcb blue 31x13 pins=VCC,OUT,GND parts=so:ACS712+term:2 | خروجی: آنالوگ؛ ولتاژ کاری: ۵ ولت؛ جداسازی: ۲۱۰۰ ولت | جریان، آمپر، حسگر | code=current files=yes models=بازهٔ جریان
+ ۵ آمپر | 78 |
+ ۲۰ آمپر | 82 |
+ ۳۰ آمپر | 88 |
ماژول اندازه‌گیری جریان و توان | INA219 | 115 | 82 | pcb purple 25x22 pins=VCC,GND,SCL,SDA,VIN-,VIN+ parts=so:219+term:2 | جریان: تا ۳٫۲ آمپر؛ ولتاژ: تا ۲۶ ولت؛ رابط: I2C | توان سنج، حسگر | code=i2c
ماژول سنسور ولتاژ ۲۵ ولت | VOLT-25V | 18 | 81 | pcb blue 28x14 pins=S,+,- parts=term:2+smd | بازه: صفر تا ۲۵ ولت؛ نسبت تقسیم: ۵ به ۱ | ولت متر، حسگر | code=analog
کنتور برق متناوب با رابط سریال | PZEM-004T | 485 | 85 | pcb blue 73x30 pins=5V,RX,TX,GND parts=qfp:PZEM+term:4 | ولتاژ: ۸۰ تا ۲۶۰ ولت؛ جریان: ۱۰۰ آمپر؛ رابط: سریال با مدباس | کنتور، مصرف برق، حسگر | files=yes
ترانس جریان گیره‌ای | SCT-013 | 265 | 76 | clampct blue | خروجی: ۰ تا ۱ ولت؛ قطر سیم: تا ۱۳ میلی‌متر | ct، جریان، حسگر | models=جریان
+ ۳۰ آمپر | 265 |
+ ۱۰۰ آمپر | 285 |
ماژول سنسور ولتاژ برق شهر | ZMPT101B | 118 | 73 | pcb blue 50x19 pins=VCC,OUT,GND,GND parts=brick+pot+term:2 | ولتاژ: تا ۲۵۰ ولت متناوب؛ خروجی: آنالوگ | برق شهر، حسگر | code=analog
# weight-sensors
لودسل میله‌ای | TAL220 | 165 | 88 | loadcell | دقت: ۰٫۰۵ درصد؛ جنس: آلومینیوم | وزن، ترازو، لودسل، حسگر | code=scale files=yes models=ظرفیت
+ ۱ کیلوگرم | 158 |
+ ۵ کیلوگرم | 165 |
+ ۱۰ کیلوگرم | 172 |
+ ۲۰ کیلوگرم | 185 |
ماژول تقویت لودسل | HX711 | 32 | 91 | pcb green 34x21 pins=GND,DT,SCK,VCC parts=so:HX711+smd | دقت: ۲۴ بیت؛ بسامد: ۱۰ و ۸۰ نمونه در ثانیه | وزن، ترازو، حسگر | code=scale files=yes
سنسور وزن ۵۰ کیلوگرمی | HALF-BRIDGE-50 | 58 | 69 | plate silver | ظرفیت: ۵۰ کیلوگرم؛ نوع: نیم‌پل | ترازوی خانگی، حسگر | code=scale
سنسور نیرو با سطح گرد | FSR-402 | 298 | 62 | fsr | بازه: ۰٫۲ تا ۲۰ نیوتن؛ قطر: ۱۳ میلی‌متر | فشار انگشت، حسگر | code=analog
سنسور خم | FLEX-2.2 | 690 | 41 | flexstrip | طول: ۵۶ میلی‌متر؛ مقاومت: ۲۵ تا ۱۲۵ کیلواهم | دستکش رباتیک، حسگر | code=analog
# liquid-soil-sensors
سنسور رطوبت خاک خازنی ضد زنگ | SOIL-CAP-V2 | 48 | 89 | soil | خروجی: آنالوگ؛ ولتاژ کاری: ۳٫۳ تا ۵٫۵ ولت | گلدان، آبیاری، حسگر | code=soil files=yes
ماژول سنسور رطوبت خاک | YL-69 | 28 | 82 | soil fork=yes | خروجی: آنالوگ و دیجیتال؛ ولتاژ کاری: ۳٫۳ تا ۵ ولت | گلدان، آبیاری، حسگر | code=soil
ماژول سنسور باران | YL-83 | 32 | 73 | rain | خروجی: آنالوگ و دیجیتال؛ سطح: ۴۰ در ۵۴ میلی‌متر | باران، حسگر | code=analog
سنسور سطح آب | WATER-LEVEL | 18 | 77 | rain red | خروجی: آنالوگ؛ عمق: ۴۰ میلی‌متر | مخزن، حسگر | code=analog
فلوتر سنسور سطح مایع | FLOAT-P43 | 48 | 72 | floater white | ولتاژ: تا ۲۲۰ ولت؛ توان: ۱۰ وات | مخزن، فلوتر، حسگر | code=digital
سنسور جریان آب نیم اینچ | YF-S201 | 165 | 84 | flow black | جریان: ۱ تا ۳۰ لیتر در دقیقه؛ خروجی: پالس | فلومتر، کنتور آب، حسگر | code=flow files=yes
ماژول اسیدی‌سنج مایعات با پروب | PH-4502C | 1280 | 56 | pcb blue 42x32 pins=TO,DO,PO,G,G,V+ parts=sma+so:CA3140+pot | بازه: صفر تا ۱۴؛ خروجی: آنالوگ | ph متر، آکواریوم، حسگر | code=analog
ماژول کدورت‌سنج آب | TS-300B | 398 | 44 | pcb black 38x29 pins=A,G,V parts=so:358+pot | خروجی: آنالوگ و دیجیتال؛ ولتاژ کاری: ۵ ولت | کیفیت آب، حسگر | code=analog
# biometric-sensors
ماژول اثر انگشت نوری | AS608 | 1150 | 83 | finger black | ظرفیت: ۱۶۲ اثر انگشت؛ رابط: سریال؛ ولتاژ کاری: ۳٫۳ ولت | قفل، حضور و غیاب، حسگر | code=finger files=yes
ماژول اثر انگشت گرد | R503 | 1690 | 61 | finger silver | ظرفیت: ۲۰۰ اثر انگشت؛ رابط: سریال؛ حلقهٔ نوری: دارد | قفل، حسگر | code=finger
ماژول ضربان قلب و اکسیژن خون | MAX30102 | 118 | 86 | pcb black 21x16 pins=VIN,SCL,SDA,INT,IRD,RD,GND parts=black | رابط: I2C؛ ولتاژ کاری: ۳٫۳ ولت | ضربان قلب، اکسیژن، حسگر | code=i2c files=yes
ماژول نوار قلب | AD8232 | 485 | 70 | pcb red 36x28 pins=GND,3V3,OUT,LO-,LO+,SDN parts=qfn:8232+audio | خروجی: آنالوگ؛ الکترود: سه‌تایی | ecg، قلب، حسگر | code=analog
`;
