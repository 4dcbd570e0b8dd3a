import '../main/main.css';
